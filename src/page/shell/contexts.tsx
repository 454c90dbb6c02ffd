import { type ReactNode, useMemo } from 'react';
import type { SettingsSchema } from '../../contracts/settings/settings.js';
import { BrandContext } from '../shared/brand.js';
import { ask } from '../shared/chat-target.js';
import { PartsContext } from '../shared/parts.js';
import type { SettingsCategory } from '../shared/places.js';
import {
  type ConnectionAssistant,
  ConnectionAssistantContext,
  type ScreenNavigation,
  ScreenNavigationContext,
} from '../shared/screen-navigation.js';
import { useStore } from '../shared/store.js';
import { rowOf, WorkspaceContext, workspaceOf } from '../shared/workspace.js';
import type { Registry } from './registry.js';
import type { Root } from './root/root.js';

interface Props {
  root: Root;
  settings: SettingsSchema;
  registry: Registry;
  children: ReactNode;
}

/** What every screen can reach without being handed it. */
export function Contexts({ root, settings, registry, children }: Props) {
  const { store, api, navigation, actions } = root;
  const chats = useStore(store, (state) => state.chats);
  const visit = useStore(store, ({ visits }) => visits.connections);
  const target = useStore(store, (state) => rowOf(state, ask.id)) ?? ask;
  const workspace = workspaceOf(settings) ?? '';

  const screens = useMemo<ScreenNavigation>(() => {
    const { connectionId, creationId } = visit?.target ?? {};
    return {
      api,
      chatStore: chats,
      workspace,
      accountFocus: visit && connectionId ? { connectionId, nonce: visit.number } : undefined,
      creationFocus: visit && creationId ? { id: creationId, nonce: visit.number } : undefined,
      open: (place, told) => navigation.open(place, told),
      canOpen: (place) => navigation.canOpen(place),
      showConversation: (agentId) => navigation.showConversation(agentId),
      closeConversation: () => navigation.closeConversation(),
      openResources: (section) => navigation.open('connections', { section }),
      openAccount: (id) => navigation.open('connections', { section: 'connections', connectionId: id }),
      openCreation: (id) => navigation.open('connections', { section: 'connections', creationId: id }),
      ...(navigation.canOpen('agentSettings') && {
        openAgentSettings: (agentId: string, category?: SettingsCategory) =>
          actions.openAgentSettings(agentId, category),
      }),
      openConversation: (agentId) => actions.openConversation(agentId),
      openResult: (agentId, executionId) => actions.openResult(agentId, executionId),
      startTrial: (agentId, task, connectionIds) => actions.startTrial(agentId, task, connectionIds),
    };
  }, [api, navigation, actions, chats, workspace, visit]);
  const assistant = useMemo<ConnectionAssistant>(
    () => ({
      store: chats,
      target,
      configure: () => navigation.open('configuration', {}),
      ensureReady: () => actions.ensureReady(),
    }),
    [navigation, actions, chats, target],
  );

  return (
    <BrandContext value={settings.brandName}>
      <WorkspaceContext value={root}>
        <PartsContext value={registry.parts}>
          <ScreenNavigationContext value={screens}>
            <ConnectionAssistantContext value={assistant}>{children}</ConnectionAssistantContext>
          </ScreenNavigationContext>
        </PartsContext>
      </WorkspaceContext>
    </BrandContext>
  );
}
