import { type ComponentType, lazy } from 'react';
import { createChats } from './chat/create-chats.js';
import type { AgentChatProps, Screens } from './shell/screens.js';

/** Every screen of the window, each loaded when it is first opened. */
export const screens: Screens = {
  createChats,
  AgentChat: lazy(async () => {
    const { AgentChat } = await import('./chat/agent-chat.js');
    return { default: AgentChat as ComponentType<AgentChatProps> }; // its store is what `createChats` makes
  }),
  Configuration: lazy(async () => ({
    default: (await import('./shell/configuration/configuration.js')).Configuration,
  })),
  FirstModelSetup: lazy(async () => ({
    default: (await import('./shell/setup/first-model-setup.js')).FirstModelSetup,
  })),
};
