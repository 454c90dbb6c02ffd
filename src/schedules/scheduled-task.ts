import type { CollectionSettingsSchema, ScheduleSchema } from '../contracts/schedules/schedule.js';

/** What the agent is told to do for the occurrence at `scheduledFor`. `saved` is what schedules in agent mode collect. */
export function scheduledTask(
  schedule: ScheduleSchema,
  scheduledFor: string,
  saved?: CollectionSettingsSchema,
): string {
  const collection = { legacy: schedule, agent: saved, instructions: undefined }[schedule.collectionMode];
  const requirements = collection ? requirementsOf(collection, scheduledFor) : [];
  return [
    schedule.prompt,
    `Scheduled for: ${scheduledFor}. Schedule timezone: ${schedule.timeZone}.`,
    ...(requirements.length > 0 ? ['Additional requirements saved with this task:', ...requirements] : []),
  ].join('\n');
}

function requirementsOf(collection: CollectionSettingsSchema, scheduledFor: string): string[] {
  const { collectDevices, syslogPath, liveSyslog } = collection;
  const requirements: string[] = [];
  if (collectDevices) requirements.push('Save a current device snapshot.');
  if (syslogPath) {
    const file = JSON.stringify(syslogPath);
    requirements.push(`Review syslog from workspace file ${file} and save the findings.`);
  }
  if (liveSyslog) {
    const start = new Date(Date.parse(scheduledFor) - liveSyslog.windowMinutes * 60_000).toISOString();
    const zone = liveSyslog.timeZone;
    requirements.push(
      `Collect and review syslog from ${start} through ${scheduledFor}, using source timezone ${zone}; save the findings.`,
    );
  }
  return requirements;
}
