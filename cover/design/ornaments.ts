import type { CoverOrnament, CoverZone } from '../published';
import type { Cover } from './record';

export interface CoverOrnamentKind {
  id: string;
  name: string;
  cat: string;
  glyph: string;
  /** Of a newly placed one, in pixels of the preview. */
  size: number;
}

export const ORNAMENTS: readonly CoverOrnamentKind[] = [
  { id: 'divider-diamond', name: 'Diamant-Linie', cat: 'Linien', glyph: '— ◆ —', size: 22 },
  { id: 'divider-star', name: 'Stern-Linie', cat: 'Linien', glyph: '— ✦ —', size: 22 },
  { id: 'divider-dot', name: 'Punkt-Linie', cat: 'Linien', glyph: '· — ✧ — ·', size: 21 },
  { id: 'flourish-classic', name: 'Klassische Ranke', cat: 'Ornamente', glyph: '❦', size: 34 },
  { id: 'flourish-double', name: 'Doppelranke', cat: 'Ornamente', glyph: '☙  ❧', size: 30 },
  { id: 'flourish-leaf', name: 'Blattornament', cat: 'Ornamente', glyph: '❧', size: 34 },
  { id: 'symbol-star', name: 'Stern', cat: 'Symbole', glyph: '✦', size: 30 },
  { id: 'symbol-spark', name: 'Glanz', cat: 'Symbole', glyph: '✧', size: 32 },
  { id: 'symbol-diamond', name: 'Raute', cat: 'Symbole', glyph: '◆', size: 25 },
  { id: 'symbol-book', name: 'Buch', cat: 'Symbole', glyph: '📖', size: 30 },
  { id: 'symbol-crown', name: 'Krone', cat: 'Symbole', glyph: '♛', size: 31 },
  { id: 'symbol-flower', name: 'Blüte', cat: 'Symbole', glyph: '✿', size: 30 },
  { id: 'corner-left', name: 'Ecke links', cat: 'Ecken', glyph: '⌜', size: 42 },
  { id: 'corner-right', name: 'Ecke rechts', cat: 'Ecken', glyph: '⌝', size: 42 },
  { id: 'frame-brackets', name: 'Zierrahmen', cat: 'Rahmen', glyph: '❲     ❳', size: 36 },
  { id: 'frame-lines', name: 'Linienrahmen', cat: 'Rahmen', glyph: '╼     ╾', size: 34 },
];

/** Undefined for an ornament from a file whose kind this program doesn't have. */
export const kindOf = ({ type }: CoverOrnament) => ORNAMENTS.find(({ id }) => id === type);

export const ornamentName = (ornament: CoverOrnament) => kindOf(ornament)?.name ?? 'Ornament';

/** What the studio shows; an unknown kind looks like the first, so that it can be found and removed. */
export const glyphOf = (ornament: CoverOrnament) => (kindOf(ornament) ?? ORNAMENTS[0]!).glyph;

/** Up to five random letters and digits. */
export const randomTail = () => Math.random().toString(36).slice(2, 7);

/** Places a new ornament in the middle of a zone. */
export function addOrnament(cover: Cover, kind: CoverOrnamentKind, zone: CoverZone): CoverOrnament {
  const isSpine = zone === 'spine';
  const ornament = {
    id: `orn-${Date.now()}-${randomTail()}`,
    type: kind.id,
    zone,
    x: 50,
    y: isSpine ? 50 : 52,
    size: kind.size,
    color: cover.accentColor,
    rotate: isSpine ? 90 : 0,
    visible: true,
  };
  cover.ornaments.push(ornament);
  return ornament;
}
