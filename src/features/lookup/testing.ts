import { KEYS } from '~server/outside/lookup/keys.mjs';

import { setAppMode } from '@/core/session/connectionMode';

import { type ApiKeys, getApiKeys, saveApiKeys } from './apiKeys';

export const CHAT = /chat\/completions$/;

/** Returns the body of a chat completion with this reply. */
export const replying = (content: unknown) => ({ choices: [{ message: { content } }] });

/**
 * Switches to the offline edition, with a key that the simulated model accepts unless `settings` contains
 * another.
 */
export async function offlineWithModel(settings: Partial<ApiKeys> = {}): Promise<void> {
  await setAppMode('offline');
  await saveApiKeys({ ...(await getApiKeys()), llmApiKey: KEYS.llm, ...settings });
}
