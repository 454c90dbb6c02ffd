import { z } from 'zod';

/** A name or an IP address without brackets. */
export const HostSchema = z.string().regex(/^[A-Za-z0-9.:-]{1,253}$/, 'Invalid host');
export const PortSchema = z.int().min(1).max(65_535);
