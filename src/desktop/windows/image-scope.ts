/** Which images a preview window may show beside its own file: those that its report names, as they were then. */
export interface ImageScope {
  /** Learns from the file of the window, which arrives in pieces: `data` is the reply for the piece at `offset`. */
  observe(path: string, offset: number, data: unknown): void;
  accepts(path: string): boolean;
  /** Whether this reply holds the image as it was when the report was saved. */
  matches(data: unknown): boolean;
}

export const noImages: ImageScope = { observe: () => {}, accepts: () => false, matches: () => false };
