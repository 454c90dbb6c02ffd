/** What Word and PowerPoint files have in common. */
export const author = 'vuduzuzo';
export const eastAsianFont = 'Microsoft JhengHei';
