import type { Pipe } from '../pipe';
import type { Notice, Warning } from '../window';

/** The warning as a small window of the browser, for systems without dialogs of their own. It works while the page hangs. */
export async function warnInBrowser(browser: Pipe, { title, message, detail, safe, risky }: Notice & Partial<Warning>): Promise<boolean> {
  const { targetId } = await browser.send('Target.createTarget', { url: 'data:text/html,', newWindow: true, width: 620, height: 380 });
  const { sessionId } = await browser.send('Target.attachToTarget', { targetId, flatten: true });
  const expression = `(${askInPage})(${JSON.stringify([title, message, detail, safe, risky])})`;
  for (;;) {
    const answer = await browser
      .send('Runtime.evaluate', { expression, awaitPromise: true, returnByValue: true }, sessionId)
      .catch(() => null);
    if (typeof answer?.result.value === 'boolean') {
      await browser.send('Target.closeTarget', { targetId });
      return answer.result.value;
    }
    // Either the author has closed the window, or its page was still loading.
    const { targetInfos } = await browser.send('Target.getTargets');
    if (!targetInfos.some((info: { targetId: string }) => info.targetId === targetId)) return false;
    await new Promise(resolve => setTimeout(resolve, 50));
  }
}

/** Runs in the small window, as text. */
function askInPage([title, message, detail, safe, risky]: string[]): Promise<boolean> {
  document.title = title!;
  document.body.style.cssText = 'font: 16px/1.5 sans-serif; margin: 2rem; white-space: pre-line';
  const heading = document.createElement('h1');
  heading.style.fontSize = '1.2rem';
  heading.textContent = message!;
  const text = document.createElement('p');
  text.textContent = detail!;
  document.body.replaceChildren(heading, text);
  return new Promise(resolve => {
    for (const [label, answer] of [
      [safe, false],
      [risky, true],
    ] as const) {
      if (!label) continue;
      const button = document.createElement('button');
      button.style.cssText = 'font: inherit; padding: .4rem 1rem; margin-right: 1rem';
      button.textContent = label;
      button.onclick = () => resolve(answer);
      document.body.append(button);
      if (!answer) button.focus();
    }
  });
}
