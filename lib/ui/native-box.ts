// The plain boxes, for messages without a title and for moments in which the studio's own dialogs may not be there.
// Wait for them: whether they stop the page is not for the caller to know.

/** Tells the author something; resolves when the box was closed. */
export async function nativeAlert(message: string): Promise<void> {
  alert(message);
}

/** Asks a yes-or-no question; true only when the author said yes. */
export async function nativeConfirm(question: string): Promise<boolean> {
  return confirm(question);
}

/** Asks for one line of text; null when the author cancelled. */
export async function nativePrompt(question: string, proposal = ''): Promise<string | null> {
  return prompt(question, proposal);
}
