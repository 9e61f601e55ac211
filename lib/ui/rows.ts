/** What each drawn row shows, as JSON. */
const shownIn = new WeakMap<Element, string>();

const controls = (row: Element) => [row, ...row.querySelectorAll('button,select')] as HTMLElement[];

/**
 * Makes the container's rows those of the entries. `build` must use nothing but its entry: a row whose entry is the same as before
 * stays, so a change to one of hundreds costs one row. The keyboard stays in the row with the same `id`.
 */
export function drawRows<T extends { id: string }>(container: Element, entries: readonly T[], build: (entry: T) => Element) {
  const focused = document.activeElement as HTMLElement;
  const before = new Map<string, Element>();
  const hasFocus = container.contains(focused);
  let focus: { id: string; index: number } | undefined;
  for (const row of [...container.children]) {
    const shown = shownIn.get(row);
    if (shown) before.set(shown, row);
    if (shown && hasFocus && row.contains(focused)) focus = { id: JSON.parse(shown).id, index: controls(row).indexOf(focused) };
  }
  const rows = entries.map(entry => {
    const shown = JSON.stringify(entry);
    const row = before.get(shown) ?? build(entry);
    before.delete(shown);
    shownIn.set(row, shown);
    return row;
  });
  arrange(container, rows);
  const row = focus && rows[entries.findIndex(({ id }) => id === focus.id)];
  if (!row || document.activeElement === focused) return;
  const all = controls(row);
  [all[focus!.index], ...all.slice(1)].find(control => control && !control.matches(':disabled'))?.focus({ preventScroll: true });
}

function arrange(container: Element, rows: readonly Element[]) {
  const wanted = new Set<Node>(rows);
  for (const node of [...container.childNodes]) if (!wanted.has(node)) node.remove();
  let next = container.firstChild;
  for (const row of rows) {
    // A row that has moved down steps aside, instead of all those moving that it has passed.
    if (next?.nextSibling === row) {
      next.remove();
      next = row;
    }
    if (next === row) next = row.nextSibling;
    else container.insertBefore(row, next);
  }
}

/**
 * Where rows change places by a click, another one comes under the mouse. Who goes on clicking there means the one that she has clicked
 * first: the result tells which.
 */
export function rowMeant<Row>(): (row: Row, event: MouseEvent) => Row {
  let pressed: { row: Row; x: number; y: number } | null = null;
  const isAtPress = ({ clientX, clientY }: MouseEvent) => !!pressed && Math.hypot(clientX - pressed.x, clientY - pressed.y) < 8;
  const onMove = (event: MouseEvent) => {
    if (event.type === 'wheel' || !isAtPress(event)) pressed = null;
  };
  return (row, event) => {
    const meant = event.detail && isAtPress(event) ? pressed!.row : row;
    pressed = { row: meant, x: event.clientX, y: event.clientY };
    // Once they listen, this changes nothing.
    addEventListener('pointermove', onMove);
    addEventListener('wheel', onMove);
    return meant;
  };
}
