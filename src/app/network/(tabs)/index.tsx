export { default } from '../../(tabs)';
