/** Title and author as a file has them, and where the cover says something else. For the message after an export. */
export function namesInFile(file: { title: string; author?: string }, cover: { title?: string; author?: string }): string {
  const { title, author } = file;
  const names = `Titel: ${title}${author ? ` · Autor: ${author}` : ''}`;
  const differs = (ours = '', theirs = '') => !!theirs.trim() && theirs.trim() !== ours.trim();
  const onCover = [differs(title, cover.title) && cover.title, author && differs(author, cover.author) && cover.author].filter(Boolean);
  if (!onCover.length) return names;
  return `${names}\n\nAuf dem Cover steht „${onCover.join(' · ')}“. Den Titel des Werks änderst du in der Bibliothek.`;
}
