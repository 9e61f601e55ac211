/** The stages behind the sheet in zen mode: height of the light, then its colours from the middle outwards. */
const stages = {
  noir: '12%, rgba(84,113,139,.95) 0%, rgba(24,36,48,.98) 32%, rgba(8,14,20,1) 100%',
  forest: '18%, #506048 0%, #2b3527 42%, #171d15 100%',
  night: '18%, #3b404b 0%, #1a1d23 42%, #090a0d 100%',
  blue: '14%, #6ea7e8 0%, #274b79 34%, #10233d 68%, #08131f 100%',
  coffee: '18%, #73543d 0%, #3a281d 42%, #20150f 100%',
  ocean: '18%, #3b7479 0%, #173437 42%, #091b1d 100%',
  dawn: '18%, #ad7c75 0%, #55343c 42%, #29191f 100%',
  paper: '18%, #fffaf0 0%, #e8deca 48%, #d2c4aa 100%',
};

export type ZenMood = keyof typeof stages;

/** "noir" for everything that is no mood. */
export function zenMood(name: string | null | undefined): ZenMood {
  return name && Object.hasOwn(stages, name) ? (name as ZenMood) : 'noir';
}

export const stageBackground = (mood: ZenMood) => `radial-gradient(circle at 50% ${stages[mood]})`;
