import type { AgentStore } from '../agents/service.js';
import { schedules as family } from '../contracts/schedules/schedules.js';
import { explaining, serve } from '../contracts/serve.js';
import { explain } from './refusals.js';
import type { Schedules } from './service.js';

export interface ScheduleHandlerServices {
  readonly schedules: Schedules;
  readonly agents: Pick<AgentStore, 'get'>;
}

export const scheduleHandlers = ({ schedules, agents }: ScheduleHandlerServices) =>
  explaining(
    explain,
    serve(family, {
      'schedules.create': async (config, { agent }) => {
        await agents.get(config.agentId);
        return schedules.create(config, agent);
      },
      'schedules.update': (request, { agent }) => schedules.update(request, agent),
      'schedules.list': () => schedules.list(),
      'schedules.inspect': ({ scheduleId, includeRuns }) => schedules.inspect(scheduleId, includeRuns),
      'schedules.runs': (page) => schedules.history(page),
      'schedules.run.inspect': (page) => schedules.inspectRun(page),
      'schedules.control': (request) => schedules.control(request),
      'schedules.delete': async ({ scheduleId }) => {
        await schedules.delete(scheduleId);
        return { scheduleId, deleted: true as const };
      },
      'daily-manager.settings.get': () => schedules.collectionSettings(),
      'daily-manager.settings.update': (settings) => schedules.collectionSettings(settings),
    }),
  );
