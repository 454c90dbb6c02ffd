import { z } from 'zod';
import { InstantSchema } from '../../contracts/network/interval.js';
import { SyslogReviewSchema } from '../../contracts/network/syslog-analysis.js';
import { SyslogHistoryReadSchema } from '../../contracts/network/syslog-history.js';
import { SyslogSaveSchema } from '../../contracts/network/syslog-save.js';

/** What the tools for network history are called with. */
export const historyInputs = {
  site_history_overview: z.strictObject({ since: InstantSchema.optional(), until: InstantSchema.optional() }),
  site_history_details: SyslogHistoryReadSchema,
  syslog_review_batch: SyslogReviewSchema,
  syslog_save_batch: SyslogSaveSchema.extend({
    idempotencyKey: z.string().regex(/^[A-Za-z0-9_-]{1,80}$/, 'Use letters and digits.'),
  }),
};
