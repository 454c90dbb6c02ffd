/** What stands between the application and a server, as far as the user can mend it. */
export type ServerFault = 'sign-in' | 'certificate' | 'encryption' | 'name' | 'address';

const faults: readonly (readonly [ServerFault, RegExp])[] = [
  ['sign-in', /^(EAUTH|ELOGIN|28P01|28000)$/],
  ['certificate', /CERT|SIGNATURE|HOSTNAME_MISMATCH/],
  ['encryption', /^(ERR_SSL_|EPROTO|ETLS|GREETING_TIMEOUT)/],
  ['name', /^(ENOTFOUND|EAI_AGAIN)$/],
  ['address', /^(ECONNREFUSED|ECONNRESET|EHOSTUNREACH|ENETUNREACH|ETIMEDOUT|CONNECT_TIMEOUT|SOCKET_TIMEOUT)$/],
];

interface ServerError {
  readonly code?: unknown;
  /** The code before the mail client put one of its own over it. */
  readonly originalCode?: unknown;
  /** What was waited for, where one code stands for all that took too long. */
  readonly timeoutType?: unknown;
  readonly authenticationFailed?: unknown;
}

/** Told by codes alone: the texts of servers may quote secrets. */
export function serverFaultOf({
  code,
  originalCode,
  timeoutType,
  authenticationFailed,
}: ServerError): ServerFault | undefined {
  if (authenticationFailed) return 'sign-in';
  return faults.find(([, codes]) => codes.test(String(timeoutType ?? originalCode ?? code)))?.[0];
}
