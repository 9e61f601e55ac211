/** The cover of a work, for exports and for the printer. */
declare global {
  interface Window {
    /** The cover of the active work, for exports and for designs that are kept elsewhere. */
    TintenkateCoverStudio?: CoverStudio;
    /** Barcode and print check. */
    TintenkateCoverExtras?: CoverExtras;
  }
}

/** All but `validateCoverProject` first load the cover of the active work. When that fails they answer nothing, never another work's. */
export interface CoverStudio {
  /** The front as a JPEG data address; empty when it could not be drawn. A work without a design has the standard cover. */
  getFrontCoverDataUrl(): Promise<string>;
  /** Texts for the metadata of a book; empty where nothing is set. */
  getMetadata(): Promise<CoverMetadata>;
  /** A copy of the whole record, with its picture; null when it could not be loaded. */
  getStateSnapshot(): Promise<CoverProject | null>;
  /**
   * Replaces the design and saves it; what the given record lacks takes its usual value. Resolves true once it is
   * stored, else rejects with a message to show. One undo brings the earlier design back.
   */
  applyStateSnapshot(project: Partial<CoverProject>): Promise<true>;
  /** Back, spine and front as a small JPEG data address. Rejects when it can't be drawn. */
  renderThumbnail(): Promise<string>;
  /** The record in a parsed cover file. Throws with a message to show when the file can't be used. */
  validateCoverProject(file: unknown): CoverProject;
}

export interface CoverMetadata {
  title: string;
  subtitle: string;
  author: string;
  genre: string;
  series: string;
  volume: string;
}

export interface CoverExtras {
  /** True for 13 digits, hyphens and spaces apart, that begin with 978 or 979 and end with the right check digit. */
  validISBN13(isbn: unknown): boolean;
  /** The barcode as SVG; empty for an invalid number. */
  barcodeSvg(isbn: unknown): string;
  /** Draws the barcode in its true size around a point of the canvas; nothing for an invalid number. */
  drawBarcodeCanvas(context: CanvasRenderingContext2D, isbn: unknown, centerX: number, centerY: number, dpi: number): void;
  /** The 95 bars and gaps as "1" and "0"; null for an invalid number. */
  bitPattern(isbn: unknown): { digits: string; bits: string } | null;
  /** What a printer would complain about. */
  printCheck(): Promise<PrintCheckItem[]>;
  /** Checks the cover and asks the author when something was found. Export only when it resolves true. */
  preflightBeforeExport(): Promise<boolean>;
  /** Shows barcode, drafts and series designs of the active work anew. */
  refreshPro(): Promise<void>;
}

export interface PrintCheckItem {
  severity: 'ok' | 'warning' | 'error';
  text: string;
}

export type CoverZone = 'front' | 'spine' | 'back';
export type CoverAlign = 'left' | 'center' | 'right';

/** The text layers of a cover; each record has all of them. */
export type CoverLayerName =
  | 'backTagline'
  | 'blurb'
  | 'imprint'
  | 'price'
  | 'isbn'
  | 'spineTitle'
  | 'spineAuthor'
  | 'author'
  | 'title'
  | 'subtitle'
  | 'series'
  | 'genre';

/**
 * `tintenkate.cover.` and the work's id, as JSON. A picture of the author's own is not in there but under
 * `tintenkate.cover.image.` and the work's id in the indexed store. Lengths are millimetres, shares are percent, type
 * sizes are pixels of the preview.
 */
export interface CoverProject extends CoverMetadata {
  blurb: string;
  isbn: string;
  price: string;
  imprint: string;
  backTagline: string;

  // Look
  font: string;
  titleColor: string;
  accentColor: string;
  /** Of the front and the spine. */
  bgColor: string;
  backColor: string;
  titleSize: number;
  titlePosition: 'top' | 'center' | 'bottom';
  textAlign: CoverAlign;
  showOrnament: boolean;
  /** The template applied last. */
  templateId: string;
  /** The author has left the standard cover. */
  defaultCoverDismissed: boolean;
  elements: Partial<Record<CoverLayerName, CoverLayer>>;
  ornaments: CoverOrnament[];
  guides: boolean;

  // Picture
  /** Empty, a path under `images/`, or a data address. */
  image: string;
  imageOpacity: number;
  imagePosition: 'center' | 'top' | 'bottom' | 'left' | 'right';
  imageZoom: number;
  imageOffsetX: number;
  imageOffsetY: number;
  /** "fill" covers the sheet, "fit" shows the whole picture. */
  imageFit: 'fill' | 'fit';
  /** At least 1: cuts the picture around its centre by this factor. */
  imageCrop: number;

  // Sheet
  /** A key of the trim formats, or "custom". */
  formatPreset: string;
  trimWidth: number;
  trimHeight: number;
  pageCount: number;
  /** Of one leaf, that is two pages. */
  paperThickness: number;
  /** Use `spineWidth` instead of the calculated width. */
  manualSpine: boolean;
  spineWidth: number;
  bleed: number;
  dpi: number;
}

/** A text on the cover. `x` and `y` are the centre of its box in its zone. */
export interface CoverLayer {
  label: string;
  zone: CoverZone;
  x: number;
  y: number;
  size: number;
  color: string;
  align: CoverAlign;
  font: string;
  visible: boolean;
  width: number;
  rotate?: number;
  /** -20 to 20. */
  z?: number;
  /** Has a shadow behind it. */
  readable?: boolean;
  locked?: boolean;
  barcodeBg?: boolean;
  /** Set by hand, so it no longer follows the title's size or colour. */
  _customSize?: boolean;
  _customColor?: boolean;
  /** Its shadow was set or taken away by hand. */
  _customReadable?: boolean;
  /** On the title: its size was set in the form. */
  _chosenSize?: boolean;
  /** What it looks like where that can be read, while the program has chosen something clearer for the ground behind it. */
  _usual?: Pick<CoverLayer, 'color' | 'readable'>;
  /** Where the program has put it last, and the size if it has chosen that too; what differs was set by hand. */
  _arranged?: { x: number; y: number; size?: number };
}

export interface CoverOrnament {
  id: string;
  /** The id of an ornament kind. */
  type: string;
  zone: CoverZone;
  x: number;
  y: number;
  size: number;
  color: string;
  rotate: number;
  visible: boolean;
  locked?: boolean;
  z?: number;
}
