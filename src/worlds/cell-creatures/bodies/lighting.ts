import { Color, DirectionalLight, Fog, HemisphereLight, Quaternion, type Scene, Vector3 } from 'three';
import { UP } from '../../../math/axes';
import { CELL_PALETTE } from '../palette';

export interface CellLightRig {
  readonly sun: DirectionalLight;
  readonly rim: DirectionalLight;
  readonly hemi: HemisphereLight;
  /** On a planet: the point in view and the up there, so that the light keeps its angle to the ground. */
  update(focus?: Readonly<Vector3>, up?: Readonly<Vector3>): void;
  dispose(): void;
}

/** m from the focus, with +y up. */
const SUN_OFFSET: Readonly<Vector3> = new Vector3(-65, 120, 65);
const RIM_OFFSET: Readonly<Vector3> = new Vector3(85, 65, -95);
const CENTRE: Readonly<Vector3> = new Vector3();

const turn = new Quaternion();
const wantedUp = new Vector3();

/** Background, fog and the three lights of a cell scene. `range` is the reach of the sun's shadows, m. */
export function createCellLighting(scene: Scene, { shadow = true, range = 145 } = {}): CellLightRig {
  scene.background = new Color(CELL_PALETTE.background);
  scene.fog = new Fog(CELL_PALETTE.fog, 150, 335);
  scene.environment = null;

  const hemi = new HemisphereLight(0x9fc9c0, 0x21373b, 0.86);
  const sun = new DirectionalLight(0xffd9b4, 2.5);
  sun.castShadow = shadow;
  sun.shadow.mapSize.set(1024, 1024);
  Object.assign(sun.shadow.camera, { left: -range, right: range, bottom: -range, top: range, near: 1, far: 3 * range });
  sun.shadow.normalBias = 0.1;
  sun.shadow.bias = -0.0001;
  const rim = new DirectionalLight(0x8ac8ce, 1.7);
  const nodes = [hemi, sun, sun.target, rim, rim.target];
  scene.add(...nodes);

  // Carried along with the up: taken afresh from +y, it would spin the sun round at the opposite pole.
  const tilt = new Quaternion();

  function update(focus = CENTRE, up = UP): void {
    tilt.premultiply(turn.setFromUnitVectors(hemi.position, wantedUp.copy(up).normalize())).normalize();
    hemi.position.copy(wantedUp);
    sun.position.copy(SUN_OFFSET).applyQuaternion(tilt).add(focus);
    rim.position.copy(RIM_OFFSET).applyQuaternion(tilt).add(focus);
    sun.target.position.copy(focus);
    rim.target.position.copy(focus);
  }

  function dispose(): void {
    scene.remove(...nodes);
    for (const light of [hemi, sun, rim]) light.dispose();
  }

  update();
  return { sun, rim, hemi, update, dispose };
}
