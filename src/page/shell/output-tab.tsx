import type { ComponentType } from 'react';
import { useStore } from '../shared/store.js';
import { useActive } from '../shared/use-active.js';
import type { Root } from './root/root.js';
import type { OutputBrowserProps } from './screens.js';

interface Props {
  root: Root;
  Browser: ComponentType<OutputBrowserProps>;
}

/** Starts anew in other folders, and whenever somebody asks for an agent's output. */
export function OutputTab({ root, Browser }: Props) {
  const { store, api, actions } = root;
  const agent = useStore(store, (state) => state.outputAgent);
  const place = useStore(store, ({ settings, outputAgent, outputNavigation }) =>
    JSON.stringify([settings?.workspaceDirectory, settings?.outputDirectory, outputAgent?.id, outputNavigation]),
  );
  return (
    <Browser
      key={place}
      api={api}
      agents={useStore(store, (state) => state.agents)}
      initialAgent={agent}
      active={useActive()}
      onFollowup={(prompt, agentId) => actions.reportFollowup(prompt, agentId)}
    />
  );
}
