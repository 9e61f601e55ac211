import { autoJoin } from 'prosemirror-commands';
import type { NodeType } from 'prosemirror-model';
import { wrapInList } from 'prosemirror-schema-list';
import type { Command } from 'prosemirror-state';

/** Makes a list of the selected blocks. One that touches a list of its kind goes on in it, so that the numbers run on. */
export function wrapInJoinedList(type: NodeType): Command {
  return autoJoin(wrapInList(type), [type.name]);
}
