/** What the assistants can read, in the order in which it is offered. */
export const serviceNames = { 'gmail.read': 'Gmail', 'calendar.read': 'Calendar', 'drive.read': 'Drive' } as const;

export type GoogleService = keyof typeof serviceNames;
export const googleServices = Object.keys(serviceNames) as GoogleService[];
