export * from './agent/index.js';
export * from './extensions/index.js';
export * from './models/index.js';
export * from './providers/index.js';
export * from './resources/index.js';
export * from './session/index.js';
export * from './tools/index.js';
export * from './types.js';

export const PI_VERSION = '1.4.0';

/** While it is not published nobody may ask a registry for it: a stranger could have taken the name. */
export const PI_PACKAGE = { name: '@ulmira/pi-runtime', published: false } as const;
