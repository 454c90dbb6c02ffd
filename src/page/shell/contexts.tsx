import { type ReactNode, useMemo } from 'react';
import type { SettingsSchema } from '../../contracts/settings/settings.js';
import { BrandContext } from '../shared/brand.js';
import { ask } from '../shared/chat-target.js';
import {
  type ConnectionAssistant,
  ConnectionAssistantContext,
  type SetupNavigation,
  SetupNavigationContext,
} from '../shared/setup-navigation.js';
import { useStore } from '../shared/store.js';
import type { Root } from './root/root.js';
import { rowOf, workspaceOf } from './root/state.js';
import type { Screens } from './screens.js';

interface Props {
  root: Root;
  settings: SettingsSchema;
  screens: Screens;
  children: ReactNode;
}

/** What every screen can reach without being handed it. */
export function Contexts({ root, settings, screens, children }: Props) {
  const { store, api, navigation, actions } = root;
  const chats = useStore(store, (state) => state.chats);
  const accountFocus = useStore(store, (state) => state.accountFocus);
  const target = useStore(store, (state) => rowOf(state, ask.id)) ?? ask;
  const workspace = workspaceOf(settings) ?? '';

  const setup = useMemo<SetupNavigation>(
    () => ({
      api,
      chatStore: chats,
      workspace,
      accountFocus,
      openResources: (section) => navigation.openResources(section),
      openAccount: (connectionId) => navigation.openAccount(connectionId),
      ...(screens.AgentSettings && { openAgentSettings: (agentId: string) => actions.openAgentSettings(agentId) }),
      openConversation: (agentId) => actions.openConversation(agentId),
      openResult: (agentId, executionId) => actions.openResult(agentId, executionId),
      startTrial: (agentId, task, connectionIds) => actions.startTrial(agentId, task, connectionIds),
    }),
    [api, navigation, actions, screens, chats, workspace, accountFocus],
  );
  const assistant = useMemo<ConnectionAssistant>(
    () => ({
      store: chats,
      target,
      configure: () => navigation.chooseTab('configuration'),
      ensureReady: () => actions.ensureReady(),
    }),
    [navigation, actions, chats, target],
  );

  return (
    <BrandContext value={settings.brandName}>
      <SetupNavigationContext value={setup}>
        <ConnectionAssistantContext value={assistant}>{children}</ConnectionAssistantContext>
      </SetupNavigationContext>
    </BrandContext>
  );
}
