import { useEffect, useState } from 'react';
import { ask } from '../../shared/bridge.js';
import { isBusy } from '../../shared/chat-store.js';
import { Poller } from '../../shared/poller.js';
import { useScreenNavigation } from '../../shared/screen-navigation.js';
import { useActive } from '../../shared/use-active.js';
import { rowOf, useFact } from '../../shared/workspace.js';
import { useChat, useConversation } from '../conversation.js';

const EVERY_MS = 3_000;

/** The name of the scheduled task at which the agent is while this conversation rests. */
export function useScheduledTask(): string | undefined {
  const { target } = useConversation();
  const api = useScreenNavigation()?.api;
  const { id } = target;
  const isAtWork = useFact((state) => rowOf(state, id)?.status === 'Running');
  const isResting = !useChat(isBusy);
  const isElsewhere = useActive() && isResting && isAtWork;
  const [task, setTask] = useState<string>();
  useEffect(() => {
    if (!api || !isElsewhere) return;
    const poller = new Poller(
      () => ask(api, 'schedules.list', {}),
      (answer) => {
        const schedules = answer.status === 'fulfilled' ? answer.value.schedules : [];
        setTask(schedules.find(({ agentId, running }) => running && agentId === id)?.name);
      },
      () => EVERY_MS,
    );
    const end = poller.start();
    return () => {
      end();
      setTask(undefined);
    };
  }, [api, id, isElsewhere]);
  return task;
}
