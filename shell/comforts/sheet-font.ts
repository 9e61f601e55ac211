import { keepingPlace } from '../../core/editor/published';

const SMALLEST = 9;
const LARGEST = 24;

let points = 12;

/** Enlarges or reduces the writing on the sheet by whole points, until the next start. It always sets out from 12. */
export function changeSheetFont(by: 1 | -1) {
  points = Math.min(LARGEST, Math.max(SMALLEST, points + by));
  const root = document.documentElement;
  keepingPlace(() => {
    root.style.setProperty('--sheet-font-size', `${points}pt`);
    root.dataset.sheetFont = String(points);
  });
}
