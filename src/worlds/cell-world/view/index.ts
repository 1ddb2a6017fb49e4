export { CellWorldView } from './cell-world-view';
export { markPlace } from './foreign-cell-look';
export type { OwnDnaHit, Pore, ViewedProgress } from './viewed-world';
