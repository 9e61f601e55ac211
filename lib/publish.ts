/** Puts services on the window. Only names that a door declares are taken, and only in the shape that it promises. */
export function publish(members: Partial<Window>) {
  for (const [name, member] of Object.entries(members)) Reflect.set(window, name, member);
}
