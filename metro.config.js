const { getDefaultConfig } = require('expo/metro-config');

const config = getDefaultConfig(__dirname);

// SQLite in the browser is a wasm file.
config.resolver.assetExts.push('wasm');

// The browser tests of the component gallery need a build that contains it.
if (process.env.WITH_GALLERY) config.resolver.sourceExts.unshift('gallery.tsx');

module.exports = config;
