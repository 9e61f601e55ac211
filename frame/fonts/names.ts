/** What the name of a font file says about the font in it. */
export interface FontMeta {
  family: string;
  weight: '300' | '400' | '500' | '600' | '700';
  style: 'normal' | 'italic';
}

const styled = /^(?<stem>.*?)[._ -]+(?<suffix>bold[._ -]?italic|italic|oblique|bold|semi[._ -]?bold|medium|light|regular|normal)$/i;

export function fontMeta(filename: string): FontMeta {
  const name = filename.replace(/\.ttf$/i, '');
  const { stem = name, suffix = '' } = styled.exec(name)?.groups ?? {};
  const word = suffix.toLowerCase();
  return {
    family:
      stem
        .replace(/[._-]+/g, ' ')
        .replace(/\s+/g, ' ')
        .trim() || 'Unbenannte Schrift',
    weight: word.startsWith('semi') ? '600' : word.includes('bold') ? '700' : word === 'medium' ? '500' : word === 'light' ? '300' : '400',
    style: /italic|oblique/.test(word) ? 'italic' : 'normal',
  };
}

/** The first family of a CSS list, without its quotes. */
export function firstFamily(list: string): string {
  const quoted = /^\s*(["'])(.*?)\1/.exec(list)?.[2];
  return (quoted ?? list.split(',')[0]!).trim().replace(/^["']|["']$/g, '');
}

/** Two families are the same font when their keys are equal. */
export function familyKey(list: string): string {
  return firstFamily(list).normalize('NFC').toLocaleLowerCase('de');
}
