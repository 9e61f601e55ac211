import type { Node } from 'prosemirror-model';
import type { ImageLayout } from './published';

const layouts: Record<ImageLayout, string> = {
  block: 'display:block;float:none;position:static;clear:both;margin:12px auto;',
  left: 'display:block;float:left;position:static;clear:none;margin:6px 16px 12px 0;',
  right: 'display:block;float:right;position:static;clear:none;margin:6px 0 12px 16px;',
  front: 'display:block;float:none;position:absolute;z-index:5;margin:0;',
};

/** The attributes of the image node that an element stands for. */
export function imageFromElement(element: HTMLImageElement) {
  const width = (element.style.width || element.getAttribute('width') || '').trim();
  const percent = /^\d*\.?\d+%$/.test(width) ? Number.parseFloat(width) : Number.NaN;
  return {
    src: element.getAttribute('src'),
    alt: element.getAttribute('alt'),
    title: element.getAttribute('title'),
    widthPercent: isWidth(percent) ? percent : null,
    imageLayout: layoutOf(element),
  };
}

function layoutOf(element: HTMLImageElement): ImageLayout {
  const named = element.dataset.imageLayout;
  if (named && Object.hasOwn(layouts, named)) return named as ImageLayout;
  if (element.style.position === 'absolute') return 'front';
  const float = element.style.float.toLowerCase();
  return float === 'left' || float === 'right' ? float : 'block';
}

export function imageAttributes(node: Node): Record<string, string> {
  const { src, alt, title, widthPercent } = node.attrs;
  const layout: ImageLayout = Object.hasOwn(layouts, node.attrs.imageLayout) ? node.attrs.imageLayout : 'block';
  const width = isWidth(widthPercent) ? `width:${widthPercent}%;` : layout === 'block' ? '' : 'width:45%;';
  return {
    src,
    class: 'editor-image',
    'data-image-layout': layout,
    ...(alt && { alt }),
    ...(title && { title }),
    style: `height:auto;max-width:100%;box-sizing:border-box;${layouts[layout]}${width}`,
  };
}

function isWidth(percent: unknown): percent is number {
  return typeof percent === 'number' && percent >= 10 && percent <= 100;
}
