import type { EditorView } from 'prosemirror-view';
import { afterEach, expect, test, vi } from 'vitest';
import { ChangeNotice } from './change-notice';

afterEach(() => vi.useRealTimers());

test('an undo right after typing is told of as well, and typing itself only once', async () => {
  vi.useFakeTimers();
  vi.stubGlobal('window', {});
  const dom = new EventTarget();
  const told = vi.fn();
  dom.addEventListener('input', told);
  const notice = new ChangeNotice(false, () => {});
  const { handleDOMEvents } = notice.plugin.props;
  const watcher = notice.plugin.spec.view!(null as never);
  const change = () => watcher.update!({ state: { doc: {} }, dom } as unknown as EditorView, { doc: {} } as never);
  const type = async () => {
    (handleDOMEvents!.input as () => void)();
    change();
    await Promise.resolve();
  };

  await type();
  vi.runAllTimers();
  expect(told).not.toHaveBeenCalled();

  await type();
  change();
  vi.runAllTimers();
  expect(told).toHaveBeenCalledTimes(1);
});
