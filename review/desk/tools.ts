import { runFullStyleAnalysis } from '../style/cockpit';
import { renderBodyLanguage } from './body-language';
import { findBodyLanguage, runStyleCheck, scanHeadHopping, scanRepetitions } from './checks';
import { scanContinuity } from './continuity';
import { requestCritique } from './critique';
import { requestSuggestions } from './suggestions';

/** What each control of the panel starts, by its id. */
export const tools: Record<string, () => unknown> = {
  scanRepetitionsBtn: scanRepetitions,
  checkContinuityBtn: scanContinuity,
  runStyleCockpitBtn: runFullStyleAnalysis,
  requestCritiqueBtn: requestCritique,
  checkDudenBtn: requestSuggestions,
  bodyEmotionSelect: renderBodyLanguage,
  findCustomBodyBtn: findBodyLanguage,
  styleShowDontTellBtn: () => runStyleCheck('styleShowDontTellBtn', 'showDontTell'),
  styleRhythmBtn: () => runStyleCheck('styleRhythmBtn', 'rhythm'),
  styleDialogBtn: () => runStyleCheck('styleDialogBtn', 'dialogue'),
  styleTightenBtn: () => runStyleCheck('styleTightenBtn', 'tighten'),
  scanHeadHoppingBtn: scanHeadHopping,
};
