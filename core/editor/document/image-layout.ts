/*
 * Carries an image between its HTML element and its node: one function fills the node's attributes
 * on reading, the other turns them back into element attributes for output.
 */
import type { Node } from 'prosemirror-model';
import { type ImageLayout, imageStyle, readImageLayout } from '../../model/published';

/** The attributes of the image node that an element stands for. */
export function imageFromElement(element: HTMLElement) {
  const width = (element.style.width || element.getAttribute('width') || '').trim();
  // Only percentages count: `45%` gives 45, while `300px` gives 0 and ends as null. So does `5%`,
  // because the schema throws on a width outside 10 to 100.
  const percent = /^\d*\.?\d+%$/.test(width) ? Number.parseFloat(width) : 0;
  return {
    src: element.getAttribute('src'),
    alt: element.getAttribute('alt'),
    title: element.getAttribute('title'),
    widthPercent: percent >= 10 && percent <= 100 ? percent : null,
    imageLayout: readImageLayout(element),
  };
}

export function imageAttributes(node: Node): Record<string, string> {
  const { src, alt, title, widthPercent } = node.attrs;
  const layout: ImageLayout = /^(left|right|front)$/.test(node.attrs.imageLayout) ? node.attrs.imageLayout : 'block';
  return {
    src,
    class: 'editor-image',
    'data-image-layout': layout,
    ...(alt && { alt }),
    ...(title && { title }),
    style: imageStyle(layout, widthPercent),
  };
}
