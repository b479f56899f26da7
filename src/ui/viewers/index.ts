export * from './FilePreview';
export * from './PhotoPager';
export * from './PhotoZoomModal';
export * from './PlainViewer';
export * from './SmartImage';
export * from './ZoomableImage';
