import { jsonOr } from '../../lib/store/key-value';
import { studioKeys } from '../../lib/store/stored-keys';

/** `tintenkate.layout`: how the author arranged the window. */
export interface LayoutRecord {
  sidebarCollapsed: boolean;
  zoom: number;
  /** Of every tool but the chapter generator; null for the page's own width. */
  panelWidth: number | null;
  novelPanelWidth: number;
}

export const layoutKey = studioKeys.layout.name;
export const novelWidth = 460;

const SMALLEST_ZOOM = 0.9;
const LARGEST_ZOOM = 1.8;

/** Earlier versions gave the chapter generator this width by themselves. */
const earlierNovelWidth = 600;

export function loadLayout(): LayoutRecord {
  const stored = jsonOr<Partial<LayoutRecord>>(layoutKey, {});
  const record = { sidebarCollapsed: false, zoom: 1, panelWidth: null, novelPanelWidth: novelWidth, ...stored };
  if (record.novelPanelWidth === earlierNovelWidth) record.novelPanelWidth = novelWidth;
  return record;
}

/** A whole tenth from 0.9 to 1.8; 1 for anything that is no number. */
export function validZoom(zoom: unknown): number {
  const tenths = Math.round((Number(zoom) || 1) * 10);
  return Math.min(LARGEST_ZOOM, Math.max(SMALLEST_ZOOM, tenths / 10));
}

export const isWidth = (width: unknown): width is number => typeof width === 'number' && width > 0;
