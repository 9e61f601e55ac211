interface Settings {
  ownPage(url: string): boolean;
  closeRequested(): void;
}

/**
 * Tells a wish to close the window from everything else that would leave the page. The browser asks "may I leave?" in
 * the same words for all of them, so what went before decides. Each wish shows twice: in the page's question and in the
 * note of a small frame that has a process of its own and so comes through even while the page hangs. It counts once.
 */
export function watchLeaving({ ownPage, closeRequested }: Settings) {
  let pageWants: string | null = null;
  let browserNavigates = false;
  let seen: 'question' | 'note' | null = null;

  function sign(kind: 'question' | 'note') {
    const secondSign = seen !== null && seen !== kind;
    seen = secondSign ? null : kind;
    if (!secondSign && !browserNavigates) closeRequested();
  }

  return {
    /** A link or script of the page wants to go somewhere. */
    pageNavigates(url: string) {
      pageWants = url;
    },
    /** The browser goes somewhere by itself: the reload key, a file dropped on the window. */
    browserNavigates() {
      browserNavigates = true;
    },
    /** Nothing is on its way any more. */
    stayed() {
      pageWants = null;
      browserNavigates = false;
    },
    /** A new page is there; it has asked nothing yet. */
    arrived() {
      pageWants = null;
      browserNavigates = false;
      seen = null;
    },
    /** The question of the page; the answer says whether it may be left. Only its own script may load it anew. */
    question(): boolean {
      if (pageWants !== null) {
        // The frame's note of a reload may come when nothing tells of that reload any more.
        if (ownPage(pageWants)) seen = 'question';
        return ownPage(pageWants);
      }
      sign('question');
      return false;
    },
    note() {
      if (pageWants === null) sign('note');
    },
    /** Whether a question is still on its way from the page, long after its note. */
    get unanswered() {
      return seen === 'note';
    },
  };
}
