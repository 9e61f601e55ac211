import { writeText } from '../../lib/store/key-value';
import { studioKeys } from '../../lib/store/stored-keys';
import { byId, onEnter } from '../../lib/ui/dom';
import { keepDraftWithWork } from '../../lib/ui/drafts';
import { Drawer } from '../../lib/ui/drawer';
import { aiChoiceFor, GEMINI_DEFAULT, setting } from '../routing/routes';
import { keepSelectionFor } from '../selection';
import { clearConversation, sendMessage } from './conversation';

function showModel() {
  const badge = byId('aiChatActiveModelBadge');
  const { label, place } = aiChoiceFor('chat');
  if (badge) Object.assign(badge, { textContent: label }).dataset.place = place;
}

/** The drawer in which the author talks with a model. */
export function installChatDrawer() {
  const element = byId('aiAssistantDrawer')!;
  if (!setting(studioKeys.aiProvider)) writeText(studioKeys.aiProvider.name, 'gemini');
  if (!setting(studioKeys.aiModel)) writeText(studioKeys.aiModel.name, GEMINI_DEFAULT);
  const input = byId('aiChatInput');
  new Drawer(element, {
    bodyClass: 'ai-assistant-open',
    toggle: byId('aiAssistantToggleBtn'),
    onOpen: () => input?.focus({ preventScroll: true }),
  });
  const senders = [...element.querySelectorAll<HTMLElement>('.ai-quick-btn, #aiChatSendBtn')];
  for (const button of senders) button.addEventListener('click', () => sendMessage(button.dataset.prompt));
  keepSelectionFor(input, senders);
  onEnter(input, () => sendMessage());
  if (input) keepDraftWithWork(input);
  byId('clearAiChatBtn')?.addEventListener('click', clearConversation);
  byId('aiAssistantToggleBtn')?.addEventListener('click', showModel);
  addEventListener('tintenkate:ai-changed', showModel);
  showModel();
}
