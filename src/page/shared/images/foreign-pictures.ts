import { createContext } from 'react';

/**
 * Whether pictures of foreign addresses load by themselves. They have to wait in what draws on a connected account: an
 * agent that was misled there could carry data out in such an address.
 */
export const ForeignPictures = createContext<'load' | 'ask'>('load');
