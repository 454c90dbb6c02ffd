import { phrase } from '../shared/language/translate.js';
import { part } from '../shared/parts.js';
import { lazily, type Screen } from '../shared/screen.js';

export const chat: Screen = {
  tab: {
    id: 'chat',
    label: phrase('Chat'),
    Panel: lazily(async () => (await import('./ask-chat.js')).AskChat),
  },
  parts: {
    AgentChat: part(async () => (await import('./opened-chat.js')).OpenedChat),
    ConnectionPicker: part(async () => (await import('./accounts/connection-picker.js')).ConnectionPicker),
    FavoritesShortcut: part(async () => (await import('./favorites/favorites-shortcut.js')).FavoritesShortcut),
  },
};
