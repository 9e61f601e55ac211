/** The arithmetic of the crop dialog: what the stage shows of a picture, and which part of the picture that is. */

export interface Size {
  width: number;
  height: number;
}

/** How the author has put the picture. The offsets are the way of its centre from the stage's centre, in stage pixels. */
export interface Crop {
  zoom: number;
  x: number;
  y: number;
}

interface Rectangle extends Size {
  left: number;
  top: number;
}

/** The picture as large as it is shown: at zoom 1 it just covers the stage. */
function shownSize(image: Size, stage: Size, zoom: number): Size {
  const scale = Math.max(stage.width / image.width, stage.height / image.height) * zoom;
  return { width: image.width * scale, height: image.height * scale };
}

const within = (value: number, limit: number) => Math.min(limit, Math.max(-limit, value));

/** The nearest place at which the picture covers the whole stage. */
export function keepCovered(crop: Crop, image: Size, stage: Size): Crop {
  const shown = shownSize(image, stage, crop.zoom);
  return {
    zoom: crop.zoom,
    x: within(crop.x, Math.max(0, (shown.width - stage.width) / 2)),
    y: within(crop.y, Math.max(0, (shown.height - stage.height) / 2)),
  };
}

/** Where the picture lies on the stage. */
export function placeOf({ zoom, x, y }: Crop, image: Size, stage: Size): Rectangle {
  const shown = shownSize(image, stage, zoom);
  return { ...shown, left: (stage.width - shown.width) / 2 + x, top: (stage.height - shown.height) / 2 + y };
}

/** The part of the picture that the stage shows, in the picture's own pixels. */
export function partShown(crop: Crop, image: Size, stage: Size): Rectangle {
  const place = placeOf(crop, image, stage);
  return {
    left: (-place.left / place.width) * image.width,
    top: (-place.top / place.height) * image.height,
    width: (stage.width / place.width) * image.width,
    height: (stage.height / place.height) * image.height,
  };
}
