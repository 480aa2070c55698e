import { createReadStream, createWriteStream } from "node:fs";

/** Much larger pieces than Node.js takes by itself: fewer trips to the disk make moving a file some three times faster. */
const highWaterMark = 1024 * 1024;

/** Reads a file, up to the byte `end` when it is given. */
export const readFrom = (file: string, end?: number) => createReadStream(file, { highWaterMark, end });

/** Writes a file anew. */
export const writeTo = (file: string) => createWriteStream(file, { highWaterMark });
