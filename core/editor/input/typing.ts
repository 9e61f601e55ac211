import { beginParagraph } from '../sheet/first-words';
import { liveEditor } from '../sheet/live-tools';

/** Writes at the caret as if it were typed there, with the quotes and dashes that the sheet makes of signs. "\n" is the Enter key. */
export function typeText(text: string) {
  const view = liveEditor()?.view;
  if (!view) return;
  for (const sign of text) {
    if (sign === '\n') {
      const enter = new KeyboardEvent('keydown', { key: 'Enter', keyCode: 13 });
      view.someProp('handleKeyDown', handle => handle(view, enter));
      continue;
    }
    beginParagraph(view.state, view.dispatch);
    const { from, to } = view.state.selection;
    const plain = () => view.state.tr.insertText(sign, from, to).scrollIntoView();
    if (!view.someProp('handleTextInput', handle => handle(view, from, to, sign, plain))) view.dispatch(plain());
  }
}
