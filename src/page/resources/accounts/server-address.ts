import { t } from '../../shared/language/translate.js';

/** What is wrong with the address of a server. One colon parts a port from its host; an IPv6 address has more. */
export const addressFault = (host: string): string | false =>
  host !== '' &&
  !(/^[A-Za-z0-9.:-]+$/.test(host) && host.split(':').length !== 2) &&
  t('Enter only a hostname or IP address. Put the port in the Port field.');
