import { headerFooterDefaults } from '../frame/published';
import { titleAndAuthor } from './book-matter';
import { drawFacingPages, facingSides, saveFacingSides } from './facing-pages';
import { bookMatter, loadBookMatter, loadBookset, readBookLayout, saveBookLayout, saveBookMatter } from './records';

/** Offers the records to the other rooms. */
export function installTypesettingRecords() {
  loadBookset();
  window.TintenkateBookLayout = {
    load: readBookLayout,
    save(values) {
      const layout = saveBookLayout(values);
      drawFacingPages();
      return layout;
    },
    facingSides,
    saveFacingSides,
    refresh: async () => {
      const open = document.body.classList.contains('page-preview-mode');
      return (open && (await window.buildTintenkatePagePreview?.())) || 0;
    },
  };
  window.TintenkateBookMatter = {
    load: loadBookMatter,
    save(values) {
      const record = saveBookMatter(values);
      window.lastPreviewCacheKey = '';
      return record;
    },
    get data() {
      return bookMatter();
    },
    author: () => titleAndAuthor().author,
  };
  window.TintenkateHeaderFooterLayout = {
    load: () => window.loadHeaderFooterSettings?.() ?? { ...headerFooterDefaults },
    save(settings) {
      window.saveHeaderFooterSettings?.(settings);
      window.applyHeaderFooterSettings?.();
    },
  };
}
