/*
 * Maps a name to the function that installs each part of the AI features. Nothing is called here;
 * the chat drawer's entry wraps two installers so that the drawer is set up before the word
 * finder.
 */
import type { Starts } from '../lib/starts';
import { installAssistants } from './assistants/install';
import { installAiCentre } from './centre/view';
import { installChatDrawer } from './chat/drawer';
import { installWordFinder } from './chat/word-finder';
import { installChapterGenerator } from './generator/install';
import { installAiRouting } from './routing/install';

export const starts: Starts = {
  assistants: installAssistants,
  'ai routing': installAiRouting,
  'ai centre': installAiCentre,
  'chapter generator': installChapterGenerator,
  'chat drawer': () => {
    installChatDrawer();
    installWordFinder();
  },
};
