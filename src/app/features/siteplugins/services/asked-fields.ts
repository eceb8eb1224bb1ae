/** The fields in which the rules of plugins have asked for something before an attempt at a quiz, by rule. */
export const askedFields = new Map<string, readonly string[]>();
