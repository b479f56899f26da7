export { default } from './(tabs)';
