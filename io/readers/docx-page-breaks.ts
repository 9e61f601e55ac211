import { isOn, propertiesIn } from './docx-styles';

/** Puts back the page breaks that the studio's own documents have as a property of the paragraph below, with a bookmark: `DocxBody`. */
export const restorePageBreaks = (xml: string) =>
  xml
    .split(/(?=<w:p[\s>])/)
    .map(part => {
      const breaks = /<w:bookmarkStart [^>]*?w:name="_Seitenende_\d+_(u+)"/.exec(part)?.[1];
      // An editor may have taken them away, and LibreOffice has written them itself.
      if (!breaks || !isOn(propertiesIn(/<w:pPr>[\s\S]*?<\/w:pPr>/.exec(part)?.[0]).pageBreakBefore)) return part;
      return '<w:p><w:r><w:br w:type="page"/></w:r></w:p>'.repeat(breaks.length) + part.replace(/<w:pageBreakBefore\b[^>]*>/, '');
    })
    .join('');
