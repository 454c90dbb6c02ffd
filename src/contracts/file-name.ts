const turningMarks = /[\u061c\u200e\u200f\u202a-\u202e\u2066-\u2069]/g;

/** A path for the eye. A mark that turns the direction of writing would let "bill…txt.exe" read as "bill…exe.txt". */
export const shownPath = (path: string): string => path.replace(turningMarks, '\ufffd');

/** The last part of a path, for the eye too. */
export const fileName = (path: string): string => shownPath(path.slice(path.lastIndexOf('/') + 1));
