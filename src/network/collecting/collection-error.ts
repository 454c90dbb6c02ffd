/** Why nothing was collected, in words without paths and without anything that a server has said. */
export class CollectionError extends Error {}
