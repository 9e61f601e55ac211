import { textOr, writeText } from '../../lib/store/key-value';
import { studioKeys } from '../../lib/store/stored-keys';

const themes = ['parchment', 'dark', 'forest', 'coffee', 'rainy', 'inkblue'];
const bookmarkColours = ['auto', 'rose', 'green', 'parchment', 'forest', 'coffee', 'dark', 'rainy'];

/** The colours of the window and of the silk bookmark, chosen in the view menu. The window always opens in the classic theme. */
export function installThemes() {
  for (const option of document.querySelectorAll<HTMLElement>('.theme-opt')) {
    option.addEventListener('click', () => setAppTheme(option.dataset.theme!));
  }
  for (const option of document.querySelectorAll<HTMLElement>('.bookmark-color-opt')) {
    option.addEventListener('click', () => setBookmarkColor(option.dataset.bookmarkColor!));
  }
  setAppTheme('default');
  setBookmarkColor(textOr(studioKeys.bookmarkColour.name, 'rose'));
}

function setAppTheme(name: string) {
  // An earlier name of the same theme.
  const theme = name === 'cabinet' ? 'inkblue' : name || 'default';
  document.body.classList.remove('theme-cabinet', ...themes.map(other => `theme-${other}`));
  if (themes.includes(theme)) document.body.classList.add(`theme-${theme}`);
  writeText(studioKeys.theme.name, theme);
  for (const option of document.querySelectorAll<HTMLElement>('.theme-opt')) {
    option.classList.toggle('active-theme', option.dataset.theme === theme);
  }
}

function setBookmarkColor(name: string) {
  const colour = bookmarkColours.includes(name) ? name : 'rose';
  document.body.dataset.bookmarkColor = colour;
  writeText(studioKeys.bookmarkColour.name, colour);
  for (const option of document.querySelectorAll<HTMLElement>('.bookmark-color-opt')) {
    const chosen = option.dataset.bookmarkColor === colour;
    option.classList.toggle('active-bookmark-color', chosen);
    option.setAttribute('aria-checked', String(chosen));
  }
}
