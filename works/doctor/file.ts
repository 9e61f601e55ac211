/** The text of a project file in pieces, for the console. The doctor's own files are written by `projectFile`, which cuts finer. */
export function bundleParts({ data, ...head }: { data: Record<string, unknown> }): string[] {
  const members = Object.entries(data).flatMap(([name, value], index) => [
    `${index ? ',' : ''}${JSON.stringify(name)}:`,
    JSON.stringify(value ?? null),
  ]);
  return [JSON.stringify(head).slice(0, -1), ',"data":{', ...members, '}}'];
}
