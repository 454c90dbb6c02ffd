import type { AgentStore } from '../agents/service.js';
import { schedules as family } from '../contracts/schedules/schedules.js';
import { serve } from '../contracts/serve.js';
import { explain } from './refusals.js';
import type { Schedules } from './service.js';

export interface ScheduleHandlerServices {
  readonly schedules: Schedules;
  readonly agents: Pick<AgentStore, 'get'>;
}

export const scheduleHandlers = ({ schedules, agents }: ScheduleHandlerServices) =>
  serve(family, {
    'schedules.create': async (config, _refuse, { agent }) => {
      await agents.get(config.agentId).catch(explain);
      return schedules.create(config, agent).catch(explain);
    },
    'schedules.update': (request, _refuse, { agent }) => schedules.update(request, agent).catch(explain),
    'schedules.list': () => schedules.list().catch(explain),
    'schedules.inspect': ({ scheduleId, includeRuns }) => schedules.inspect(scheduleId, includeRuns).catch(explain),
    'schedules.runs': (page) => schedules.history(page).catch(explain),
    'schedules.run.inspect': (page) => schedules.inspectRun(page).catch(explain),
    'schedules.control': (request) => schedules.control(request).catch(explain),
    'schedules.delete': async ({ scheduleId }) => {
      await schedules.delete(scheduleId).catch(explain);
      return { scheduleId, deleted: true as const };
    },
    'daily-manager.settings.get': () => schedules.collectionSettings().catch(explain),
    'daily-manager.settings.update': (settings) => schedules.collectionSettings(settings).catch(explain),
  });
