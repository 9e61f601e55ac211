/*
 * Gathers the open cover, its picture's natural size and the book's page format and count, has
 * them judged as findings, and shows these as a report. The check before an export runs the same
 * path and turns the findings into a yes or no. Only that last step catches errors; the others let
 * them reach their caller.
 */
import { byId, el, fill } from '../../lib/ui/dom';
import { pageSize } from '../../typesetting/published';
import { requireCover } from '../active-cover';
import { ruler } from '../drawing/lettering';
import { loadPicture } from '../drawing/pictures';
import { ask, blockError } from '../notices';
import type { PrintCheckItem } from '../published';
import { type Book, type ImageInfo, preflightQuestion, printFindings } from './findings';

const signs = { ok: '✓', warning: '!', error: '✕' };

/**
 * Resolves to null for a cover without a picture, and to an error text instead of rejecting when
 * loading fails.
 */
async function imageInfo(address: string): Promise<ImageInfo> {
  if (!address) return null;
  return new Promise(resolve => {
    // Whichever comes first settles the promise. A picture that arrives after 4 seconds changes
    // nothing, as a second resolve is ignored.
    const timer = setTimeout(() => resolve({ error: 'Bild konnte nicht geladen werden (Zeitüberschreitung).' }), 4000);
    void loadPicture(address).then(image => {
      clearTimeout(timer);
      resolve(
        image ? { width: image.naturalWidth, height: image.naturalHeight } : { error: 'Covermotiv nicht auffindbar oder beschädigt.' },
      );
    });
  });
}

/** Pages that haven't been laid out since the last change are laid out now: a spine made for an estimate would be spoilt. */
async function openBook(): Promise<Book> {
  const chosen = (id: string) => byId<HTMLSelectElement>(id)?.value;
  const areLaidOut = await window.prepareTintenkatePagesForExport?.().catch(() => false);
  // The page count is null when the layout function is absent, rejects or reports failure.
  return { ...pageSize(chosen('pageSize'), chosen('orientation')), pages: areLaidOut ? window.bookPageCount!() : null };
}

export async function printCheck(): Promise<PrintCheckItem[]> {
  const cover = await requireCover();
  return printFindings(ruler(), cover, await imageInfo(cover.image), await openBook());
}

/** Without findings it says that there has been no check. */
export function showPrintReport(findings: PrintCheckItem[] = []) {
  const lines = findings.map(({ severity, text }) =>
    el('div', { class: `cp-check-${severity}` }, el('b', {}, signs[severity]), ` ${text}`),
  );
  fill(byId('cpPrintReport')!, ...(lines.length ? lines : ['Noch keine Prüfung durchgeführt.']));
}

/** Checks the open work's cover and shows the report. */
export async function runPrintCheck(): Promise<PrintCheckItem[]> {
  const findings = await printCheck();
  showPrintReport(findings);
  return findings;
}

export async function preflightBeforeExport(): Promise<boolean> {
  try {
    const question = preflightQuestion(await runPrintCheck());
    // No question means nothing to confirm, so the author isn't interrupted.
    if (!question) return true;
    document.querySelector<HTMLElement>('[data-cover-tab="pro"]')?.click();
    byId('cpPrintReport')?.scrollIntoView({ block: 'center' });
    return await ask('Druckprüfung vor Export', question, 'Trotzdem exportieren');
  } catch (error) {
    blockError(error);
    // A check that fails counts as a refusal, after its notice has been shown.
    return false;
  }
}
