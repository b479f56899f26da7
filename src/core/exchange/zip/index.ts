/** ZIP archives from file to file: none is ever held whole. */
export { readZip, type ZipEntry } from './reading';
export { writeZip, type ZipWriter } from './writing';
