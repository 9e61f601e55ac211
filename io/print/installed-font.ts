import { familyKey } from '../../frame/published';

/**
 * Whether text can be set in this very font: the program's, the author's own or one of the machine. Asked by its name, because the
 * system answers a missing family with a similar one and says nothing.
 */
export async function isFontInstalled(family: string): Promise<boolean> {
  if ([...document.fonts].some(face => face.status !== 'error' && familyKey(face.family) === familyKey(family))) return true;
  const names = [family, `${family} Regular`].map(name => `local(${JSON.stringify(name)})`);
  try {
    await new FontFace('probe', names.join()).load();
    return true;
  } catch {
    return false;
  }
}
