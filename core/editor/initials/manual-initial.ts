import type { ManualInitial } from '../published';
import { findChapterInitialRange, initialTarget, setInitial } from './initials';

const tag = '[Tintenkate Schmuckinitiale]';

let lastAction: Record<string, unknown> = { ok: false, reason: 'Noch nicht benutzt' };

function refuse(message: string, reason: string): false {
  lastAction = { ok: false, reason };
  console.warn(tag, message);
  void window.customAlert?.('Schmuckinitiale', message);
  return false;
}

/** Gives the paragraph at the caret its initial and tells the author why when that is not possible. */
function apply(): boolean {
  const view = window.EditorBridge?.getEditor()?.view;
  if (!view) {
    return refuse(
      'Der Schreibeditor ist nicht aktiv. Bitte erst ein Buch im Schreibblatt öffnen und in die Überschrift oder den Text klicken.',
      'Kein aktiver Schreibeditor gefunden',
    );
  }
  const target = initialTarget(view.state);
  if (!target) {
    return refuse(
      'Bitte in einen Textabsatz klicken. Bei einer Kapitelüberschrift muss darunter ein nichtleerer Absatz folgen.',
      'Kein passender Absatz an der aktuellen Auswahl',
    );
  }
  const range = findChapterInitialRange(target.paragraph, target.position + 1, 50);
  if (!range) {
    return refuse(
      'Der Absatz beginnt nicht mit einem Buchstaben oder einem Anführungszeichen vor einem Buchstaben.',
      'Absatz beginnt nicht mit einem Buchstaben oder öffnenden Anführungszeichen',
    );
  }
  try {
    view.dispatch(setInitial(view.state.tr, target.paragraph, target.position, range));
  } catch (error) {
    const { message } = error as Error;
    return refuse(`Die Schmuckinitiale konnte nicht angewendet werden: ${message}`, message);
  }
  lastAction = {
    ok: true,
    reason: 'Initiale gesetzt',
    absatz: target.below ? 'Absatz unter der Überschrift' : 'aktueller Absatz',
    mitAnfuehrungszeichen: range.to - range.from > 1,
  };
  console.info(tag, 'Initiale gesetzt:', lastAction);
  return true;
}

function status() {
  const state = window.EditorBridge?.getEditor()?.state;
  const report = {
    knopfVorhanden: !!document.getElementById('dropCapBtn'),
    editorAktiv: !!state,
    markierungVerfuegbar: !!state?.schema.marks.dropCap,
    cursorBlock: state?.selection.$from.parent.type.name ?? null,
    letzteAktion: lastAction,
  };
  console.table(report);
  return report;
}

export function installManualInitial() {
  if (window.TintenkateSchmuckinitialeV2) return;
  const initial: ManualInitial = { apply, status };
  window.TintenkateSchmuckinitialeV2 = Object.freeze(initial);
  document.addEventListener(
    'click',
    event => {
      if (!(event.target as Element | null)?.closest?.('#dropCapBtn')) return;
      event.preventDefault();
      event.stopImmediatePropagation();
      apply();
    },
    true,
  );
}
