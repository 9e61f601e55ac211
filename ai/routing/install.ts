import { whenIdle } from '../../lib/async/pause';
import { publish } from '../../lib/publish';
import { callAiModel, callAiTask } from './dispatch';
import { migrateChoices } from './migrations';
import { aiReadiness } from './readiness';
import { refreshGeminiCatalog } from './relay';
import { mergeCachedCatalogue } from './relay-models';
import { aiChoiceFor } from './routes';
import { installSelects } from './selects';

/** Opens the two ways to ask a model. Nothing of the network is waited for. */
export function installAiRouting() {
  migrateChoices();
  mergeCachedCatalogue();
  publish({ callAiTask, callAiModel, aiChoiceFor, aiReadiness });
  installSelects();
  whenIdle(refreshGeminiCatalog, 3000);
}
