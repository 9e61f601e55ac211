type Voice = Pick<SpeechSynthesisVoice, 'name' | 'lang'>;

const MOST_FOREIGN = 12;

const languages: Record<string, string> = {
  'de-DE': 'Deutsch (Deutschland)',
  'de-AT': 'Deutsch (Österreich)',
  'de-CH': 'Deutsch (Schweiz)',
  '': 'Sprache unbekannt',
};

const isGerman = ({ lang }: Voice) => /^de($|[-_])/i.test(lang);

/** The system's voices as the author is offered them, the German ones first, and the name of the one to choose. */
export function voiceList(voices: readonly Voice[], chosenBefore: string) {
  const { compare } = new Intl.Collator();
  // Linux reports thousands, and asking the browser's own objects at every comparison would stall the window.
  const ordered = voices.map(({ name, lang }) => ({ name, lang })).sort((a, b) => compare(a.lang, b.lang) || compare(a.name, b.name));
  const german = ordered.filter(isGerman);
  const offered = [...german, ...ordered.filter(voice => !isGerman(voice)).slice(0, MOST_FOREIGN)];
  const chosen = offered.find(({ name }) => name === chosenBefore) ?? german.find(({ lang }) => lang === 'de-DE') ?? offered[0];
  return {
    options: offered.map(voice => ({
      value: voice.name,
      label: `${isGerman(voice) ? '🇩🇪' : '🌐'} ${voice.name} — ${languages[voice.lang] ?? voice.lang}`,
    })),
    chosen: chosen?.name ?? '',
  };
}
