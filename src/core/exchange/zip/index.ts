/** Reads and writes ZIP archives piece by piece, never with a whole archive in memory. */
export { readZip, type ZipEntry } from './reading';
export { writeZip, type ZipWriter } from './writing';
