import type { CapabilityEvidenceSchema } from '../contracts/connections/connector.js';

const VALID_MS = 300_000;

type Finding = Pick<CapabilityEvidenceSchema, 'capabilityId' | 'status' | 'code'>;

/** What a check or a call has just shown. It counts for a few minutes. */
export const found = (now: number, finding: Finding): CapabilityEvidenceSchema => ({
  ...finding,
  checkedAt: new Date(now).toISOString(),
  expiresAt: new Date(now + VALID_MS).toISOString(),
});
