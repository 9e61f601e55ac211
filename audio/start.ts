import type { Starts } from '../lib/starts';
import { installCandleLight } from './comforts/candle';
import { installMarksAndStatus } from './comforts/marks-and-status';
import { installOrnament } from './comforts/ornament';
import { installGhostwriter } from './ghostwriter';
import { installAmbientSounds } from './sounds/ambient';
import { installKeySounds } from './sounds/key-sounds';
import { installAudiobookBox } from './speech/audiobook-box';
import { installReadAloud } from './speech/read-aloud';
import { installViews } from './views';
import { installZen } from './zen';

export const starts: Starts = {
  views: () => {
    installViews();
    installZen();
  },
  sounds: () => {
    installAmbientSounds();
    installKeySounds();
  },
  'writing ornament': installOrnament,
  'candle light': installCandleLight,
  'writing marks': installMarksAndStatus,
  'audio studio': () => {
    installReadAloud();
    installAudiobookBox();
  },
  ghostwriter: installGhostwriter,
};
