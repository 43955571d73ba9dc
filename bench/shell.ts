export { scenarios } from '../packages/shell/bench/shell-speed.ts';
