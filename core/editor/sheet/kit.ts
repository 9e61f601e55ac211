import { closeHistory } from 'prosemirror-history';
import { DOMParser, DOMSerializer, Fragment, Slice } from 'prosemirror-model';
import { AllSelection, EditorState, NodeSelection, Plugin, PluginKey, Selection, TextSelection } from 'prosemirror-state';
import { Decoration, DecorationSet, EditorView } from 'prosemirror-view';
import { buildSchema } from '../document/schema';
import type { EditorKit } from '../published';
import { createPmEditor } from './sheet';

const kit: EditorKit = {
  EditorState,
  EditorView,
  Selection,
  TextSelection,
  AllSelection,
  NodeSelection,
  Fragment,
  Slice,
  DOMParser,
  DOMSerializer,
  Plugin,
  PluginKey,
  Decoration,
  DecorationSet,
  closeHistory,
  buildSchema,
  createPmEditor,
};

export function installKit() {
  window.EditorKit = kit;
}
