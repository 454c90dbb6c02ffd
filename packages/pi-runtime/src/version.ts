export const PI_VERSION = '1.4.0';

/** While it is not published nobody may ask a registry for it: a stranger could have taken the name. */
export const PI_PACKAGE = { name: '@ulmira/pi-runtime', published: false } as const;
