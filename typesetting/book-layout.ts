import { applyBookMatter } from './book-matter';
import { drawFacingPages } from './facing-pages';
import { pageSides } from './page-geometry';
import { readBookLayout } from './records';

/** Offers what the page preview needs of the book's layout and of its other parts. */
export function installBookLayout() {
  window.applyBookLayoutPageMarginsV2 = (page, physicalPage) => {
    if (!page) return;
    const { side, left, right } = pageSides(readBookLayout(), window.getPageMargins?.() ?? { left: 18, right: 16 }, physicalPage);
    page.dataset.tkBookSide = side;
    page.style.setProperty('--page-margin-left', `${left}mm`);
    page.style.setProperty('--page-margin-right', `${right}mm`);
  };
  window.applyBookMatterToSourceBoxV48 = applyBookMatter;
  window.addEventListener('tintenkate:work-changed', drawFacingPages);
  drawFacingPages();
}
