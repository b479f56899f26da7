export { default } from '../../(tabs)/stats';
