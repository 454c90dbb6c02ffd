import { lazy } from 'react';
import type { ChatStore } from './shared/chat-store.js';
import type { Screens } from './shell/screens.js';

/** Until there are conversations, nobody is at work and nothing can be sent. */
const noChats: ChatStore = {
  contextEpoch: 0,
  onHandoff: undefined,
  get: () => ({ status: 'idle', draft: '' }),
  setDraft: () => {},
  prefillSuggestion: () => {},
  setConnectionIds: () => {},
  send: async () => {},
  newSession: async () => false,
  reconcileSession: () => {},
  externalSession: () => {},
};

/** Every screen of the window, each loaded when it is first opened. */
export const screens: Screens = {
  createChats: () => noChats,
  Configuration: lazy(async () => ({
    default: (await import('./shell/configuration/configuration.js')).Configuration,
  })),
  FirstModelSetup: lazy(async () => ({
    default: (await import('./shell/setup/first-model-setup.js')).FirstModelSetup,
  })),
};
