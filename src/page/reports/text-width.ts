/** In a drawing with letters of the usual size. Wide characters, such as Chinese ones, take more room. */
export const textWidth = (text: string): number =>
  [...text].reduce((sum, letter) => sum + (letter.charCodeAt(0) > 255 ? 11 : 7), 0);
