import { Vector3 } from 'three';

Object.assign(globalThis, { __ready: new Vector3(1, 0, 0).length() === 1 });
