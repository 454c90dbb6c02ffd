import { type ComponentType, lazy } from 'react';
import { createChats } from './chat/create-chats.js';
import type { Screens } from './shell/screens.js';

const screen = <Props>(load: () => Promise<ComponentType<Props>>) => lazy(async () => ({ default: await load() }));

/** Every screen of the window, each loaded when it is first opened. */
export const screens: Screens = {
  createChats,
  AgentChat: screen(async () => (await import('./chat/agent-chat.js')).AgentChat),
  Configuration: screen(async () => (await import('./shell/configuration/configuration.js')).Configuration),
  FirstModelSetup: screen(async () => (await import('./shell/setup/first-model-setup.js')).FirstModelSetup),
};
