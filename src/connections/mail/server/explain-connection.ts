import { type ServerFault, serverFaultOf } from '../../server-fault.js';
import { MailError } from '../mail-error.js';

const reasons: Readonly<Record<ServerFault, string>> = {
  'sign-in':
    'The server refused the user name or the password. Some providers want an App Password, which is made in the security settings of the mail account.',
  certificate:
    "The server's certificate is not valid for this name, or nobody vouches for it. Check the server name, or enter the CA certificate that you were given.",
  encryption: 'The server does not answer in the way that was chosen. Check port and connection security.',
  name: 'There is no server of this name. Check the server name.',
  address: 'No server answers there. Check server name and port.',
};

/** For `catch` around a connection: says in our own words what the user can mend. */
export const explainConnection =
  (protocol: 'IMAP' | 'SMTP') =>
  (error: unknown): never => {
    const fault = serverFaultOf(Object(error));
    throw fault ? new MailError(`${protocol}: ${reasons[fault]}`) : error;
  };
