/** Site photos: what other features may use. */
export { isValidImageUri } from './imageSources';
export * from './photoSwitches';
export { addWatermarkToPhoto, formatCoords, getCurrentTimeString } from './photoWatermark';
export { openDocument, saveToGallery, shareDocument } from './sharing';
