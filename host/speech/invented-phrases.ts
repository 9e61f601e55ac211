import { sentenceEnd } from '../../lib/text';

/** What Whisper writes when it hears only noise: it has learnt from subtitles. Only these whole phrases, which nobody dictates. */
const INVENTED = [
  /^untertitel(ung)?( im auftrag)?( (des|der|von|vom|für))?( (zdf|ard|wdr|ndr|swr|mdr|br|hr|rbb|srf|orf|funk|amara\.org-community))+( für funk)?[, ]*(\d{4})?[.!]?$/i,
  /^copyright (wdr|zdf|ard|ndr|swr|mdr|br|srf|orf)[, ]*(\d{4})?[.!]?$/i,
  /^(vielen dank|danke) fürs? (zuschauen|zusehen|zuhören)[.!]?$/i,
  /^vielen dank für (ihre|eure|die) aufmerksamkeit[.!]?$/i,
  /^www\.\S+$/i,
  /^\[[^\]]*\]$/,
  /^\((musik|applaus|lachen|stille|gelächter)\)$/i,
];

/** A blank behind the end of a sentence, unless a bracket that is still open closes further on. */
const betweenSentences = new RegExp(`(?<=${sentenceEnd}) (?![^([]*[)\\]])`);

/** A phrase that comes more than three times in a row: the model has lost its way. */
const loop = /(?<![\p{L}\p{N}])([\p{L}\p{N}][^.!?]{2,80}?)(?:[\s,]+\1(?![\p{L}\p{N}])){3,}[^.!?]*/giu;

/** The recognised text as one line, without what the model has invented. It appends such sentences to real speech too. */
export function cleanDictationText(text: string | undefined): string {
  return (text ?? '')
    .replace(/\s+/g, ' ')
    .replace(loop, '')
    .trim()
    .split(betweenSentences)
    .filter(sentence => /[\p{L}\p{N}]/u.test(sentence) && !INVENTED.some(phrase => phrase.test(sentence)))
    .join(' ');
}
