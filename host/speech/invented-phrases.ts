/** What Whisper writes when it hears only noise: it has learnt from subtitles. */
const DICTATION_HALLUCINATIONS = [
  /^untertitel/i,
  /untertitel der amara/i,
  /untertitelung/i,
  /(vielen dank|danke) fürs zuschauen/i,
  /vielen dank für (ihre|eure|die) aufmerksamkeit/i,
  /^copyright/i,
  /^www\./i,
  /^musik$/i,
  /^\[.*\]$/,
  /^\(.*\)$/,
];

/** A blank behind the end of a sentence, unless a bracket that is still open closes further on. */
const betweenSentences = /(?<=[.!?…]["'“”«»]?) (?![^([]*[)\]])/;

/** The recognised text as one line, without the sentences that the model has invented. It appends them to real speech too. */
export function cleanDictationText(text: string | undefined): string {
  return (text ?? '')
    .replace(/\s+/g, ' ')
    .trim()
    .split(betweenSentences)
    .filter(sentence => !DICTATION_HALLUCINATIONS.some(phrase => phrase.test(sentence)))
    .join(' ');
}
