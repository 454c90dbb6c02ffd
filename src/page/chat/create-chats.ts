import type { Bridge } from '../shared/bridge.js';
import { ChatStore } from './store/chat-store.js';
import type { ChatTransport } from './transport/chat-transport.js';
import { createDesktopTransport } from './transport/desktop-transport.js';

/** The chats of the workspace that the host has open. */
export const createChats = (api: Bridge, readiness: ChatTransport['readiness']): ChatStore =>
  new ChatStore(createDesktopTransport(api, readiness));
