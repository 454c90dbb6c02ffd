import { z } from 'zod';
import { jsonBytes } from '../request.js';
import { HostSchema, PortSchema } from '../server-address.js';
import { text } from '../text.js';

/** Line breaks and NUL would smuggle headers or commands into the mail protocols. */
export const singleLine = (min: number, max: number) =>
  text(min, max).regex(/^[^\r\n\0]*$/, 'Use a single line of text.');
export const MailAddressSchema = z.email({
  pattern: /^[A-Za-z0-9.!#$%&'*+/=?^_`{|}~-]+@(?:[A-Za-z0-9-]+\.)+[A-Za-z]{2,}$/,
});

const username = singleLine(1, 320);
const server = {
  host: HostSchema,
  port: PortSchema,
  security: z.enum(['tls', 'starttls']),
  /** One more authority to trust; certificates are always verified. */
  ca: text(0, 8_000).optional(),
};

const smtp = z
  .strictObject({
    ...server,
    security: z.enum(['tls', 'starttls', 'none']),
    authentication: z.enum(['password', 'app-password', 'none']),
    username: username.optional(),
  })
  .refine(({ authentication, username }) => authentication === 'none' || username !== undefined, {
    error: 'SMTP username required',
    path: ['username'],
  })
  .refine(({ authentication, security }) => authentication === 'none' || security !== 'none', {
    error: 'Plaintext allowed only for unauthenticated relay',
    path: ['security'],
  });

/** Without `smtp` the account can only read. */
export const MailConfigurationSchema = z
  .strictObject({
    email: MailAddressSchema.max(320),
    imap: z.strictObject({ ...server, username, authentication: z.enum(['password', 'app-password']) }),
    smtp: smtp.optional(),
  })
  .refine((configuration) => jsonBytes(configuration) <= 6_000, 'Mail configuration must fit 6000 UTF-8 bytes');
export type MailConfigurationSchema = z.output<typeof MailConfigurationSchema>;

const password = text(1, 1_000);
export const MailSecretsSchema = z.strictObject({ imapPassword: password, smtpPassword: password.optional() });
export type MailSecretsSchema = z.output<typeof MailSecretsSchema>;
