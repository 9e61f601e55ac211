import { publish } from '../../lib/publish';
import { localHints } from './hints';
import { germanSentences } from './sentences';
import { countExact, plan, positions, sanitize } from './suggestions';

const quality = Object.freeze({ sanitize, plan, countExact, positions, localHints, germanSentences });

/** Publishes the gatekeeper between a model's proposals and the text, with the spelling rules that need no model. */
export function installQualityCore() {
  publish({ TintenkateLektorQuality: quality });
}
