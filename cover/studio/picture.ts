import { nativeAlert } from '../../lib/ui/native-box';
import { live } from '../active-cover';
import { control, onClick } from '../controls';
import { isEmbedded } from '../design/defaults';
import { keepReadable } from '../design/readable';
import { type Cover, leaveStandardCover } from '../design/record';
import { ruler } from '../drawing/lettering';
import { studyPicture } from '../drawing/light';
import { dataUrlOf } from '../drawing/pictures';
import { showCoverStorageError } from '../notices';

function setPicture(image: string) {
  void live.change(cover => {
    cover.image = image;
    // Only the templates' painted edges are cut off.
    cover.imageCrop = 1;
    keepReadable(ruler(), cover, true);
    leaveStandardCover(cover);
  });
}

async function handleImage(file: File | undefined) {
  if (!file?.type.startsWith('image/')) return;
  if (file.size > 7 * 1024 * 1024) return nativeAlert('Das Bild ist größer als 7 MB. Bitte verkleinere es zuerst.');
  const workId = live.loadedWorkId;
  try {
    const image = await dataUrlOf(file);
    await studyPicture(image);
    if (workId !== null && live.belongsTo(workId)) setPicture(image);
  } catch (error) {
    showCoverStorageError(error);
  }
}

/** Lets a button choose a file through a hidden input. The same file can be chosen again. */
export function chooseFileWith(buttonId: string, inputId: string, take: (file: File | undefined) => unknown) {
  const input = control(inputId);
  onClick(buttonId, () => input.click());
  input.addEventListener('change', () => {
    const file = input.files?.[0];
    input.value = '';
    take(file);
  });
}

const placements: Record<string, Partial<Cover>> = {
  coverImageFillBtn: { imageFit: 'fill', imageZoom: 100 },
  coverImageFitBtn: { imageFit: 'fit', imageZoom: 100 },
  coverImageResetBtn: { imageFit: 'fill', imageZoom: 100, imageOffsetX: 0, imageOffsetY: 0, imagePosition: 'center' },
};

export function installPictureTools() {
  chooseFileWith('coverChooseImageBtn', 'coverImageInput', handleImage);
  const zone = control<HTMLElement>('coverImageDrop');
  zone.addEventListener('dragover', event => {
    event.preventDefault();
    zone.classList.add('drag');
  });
  zone.addEventListener('dragleave', () => zone.classList.remove('drag'));
  zone.addEventListener('drop', event => {
    event.preventDefault();
    zone.classList.remove('drag');
    void handleImage(event.dataTransfer?.files[0]);
  });
  onClick('coverRemoveImageBtn', () => setPicture(''));
  for (const [id, placement] of Object.entries(placements)) {
    onClick(id, () =>
      live.change(cover => {
        Object.assign(cover, placement);
        if (isEmbedded(cover.image)) cover.imageCrop = 1;
      }),
    );
  }
}
