/*
 * Assembles a tank from simple shapes and returns it as a rig whose nodes the caller can move. The
 * groups are nested root, turret, pivot, recoil, so a turn of the turret carries the gun along,
 * and the barrel can tip and slide on its own. Tracks, hull, turret and gun are added in that
 * order, each part placed in its parent's coordinates. Hull, turret body and barrel are then
 * decorated and their details baked, and the rig's closures keep hold of the track batches and of
 * the geometries and material that `dispose` frees.
 */
import { type BufferGeometry, Group, Mesh, MeshStandardMaterial, Object3D, PlaneGeometry } from 'three';
import { TankClassTable } from '../../catalogues/tank-classes';
import { bakeDetails, detailCount } from '../details/detail-boxes';
import { SIDES } from '../details/detail-colours';
import { markTankDetail } from '../details/detail-nodes';
import type { MeshKit } from '../kit/mesh-kit';
import { skinEntry } from './pattern-canvas';
import { decorateTankModel } from './tank-details';
import type { TankPaint } from './tank-paint';
import { addContactDisc, fragmentMeshes } from './tank-parts';
import type { TankRig, TrackBelt } from './tank-rig';
import { instanceTrackLinks, placesOf } from './track-links';

interface TankColours {
  hull: number;
  turret: number;
  dark: number;
}

type Place = readonly [x: number, y: number, z: number];

const LINKS_PER_RUN = 11;
const STEP_OF_WHEELS = [-2, -1, 0, 1, 2] as const;
const QUARTER = Math.PI / 2;

/** A tank of plain boxes and cylinders, for as long as the model files are not there. */
export function buildProceduralTank(
  { M, GEO }: MeshKit,
  paint: TankPaint,
  colours: TankColours,
  model: string,
  skin: string,
): TankRig {
  // An unknown model takes the measures of 'worker', yet the rig still carries the model name it
  // was asked for.
  const known = Object.hasOwn(TankClassTable, model) ? (model as keyof typeof TankClassTable) : 'worker';
  const tank = TankClassTable[known];
  const { width: w, length: l, turret: k } = tank;
  const bunker = known === 'bunker';
  const scout = known === 'scout';
  const entry = skinEntry(skin);
  // Turns '#rrggbb' into a number: '#ff8000' becomes 0xff8000. A short form such as '#f80' would
  // come out as 0x000f80, another colour.
  const [first, second, third] = entry.colors.map((colour) => Number.parseInt(colour.slice(1), 16)) as [
    number,
    number,
    number,
  ];
  const { hull: H, turret: T, dark: D } = entry.cosmetic ? { hull: first, turret: first, dark: third } : colours;

  const root = new Group();
  const turret = new Group();
  const pivot = new Group();
  const recoil = new Group();
  turret.position.set(0, 2.55, -0.3);
  // Offsets add up through the groups: the gun tips about y = 2.55 + 0.7 = 3.25 and z = -0.3 + 1.7
  // = 1.4 of the root.
  pivot.position.set(0, 0.7, 1.7);
  root.add(turret);
  turret.add(pivot);
  pivot.add(recoil);

  const add = (
    geometry: BufferGeometry,
    colour: number,
    [sx, sy, sz]: Place,
    [x, y, z]: Place,
    parent: Object3D = root,
  ) => M(geometry, colour, sx, sy, sz, x, y, z, parent);
  // A cosmetic skin keeps the flat colour passed in; any other skin swaps in the pattern material.
  // Parts that should stay plain, such as wheels and barrel, go through `add` instead.
  const painted: typeof add = (...part) => {
    const mesh = add(...part);
    if (!entry.cosmetic) mesh.material = paint.patternMaterial(skin);
    return mesh;
  };

  const wheels: Mesh[] = [];
  const trackBelts = SIDES.map((s): TrackBelt => {
    const belt = add(GEO.box, D, [1.15, 1.5, 7.4 * l], [2.15 * w * s, 0.85, 0]);
    for (const i of STEP_OF_WHEELS) {
      const wheel = add(GEO.cyl6, 0x303638, [1.22, 0.58, 1.22], [2.34 * w * s, 0.82, 1.5 * i * l]);
      const hub = add(GEO.cyl6, 0x869082, [0.47, 0.64, 0.47], [2.4 * w * s, 0.82, 1.5 * i * l]);
      // Sizes are given before this turn: the 0.58 along y ends up as the wheel's width across the
      // tank. `RunningTrack` reads the rolling angle from `rotation.x`, so the quarter turn sits
      // on z.
      wheel.rotation.z = hub.rotation.z = QUARTER;
      wheels.push(wheel);
    }
    // Two runs of 11 links, the lower one first. Subtracting 5 centres a run: z goes from -3.3 l
    // to 3.3 l in steps of 0.66 l.
    const links = [0.12, 1.58].flatMap((height) =>
      Array.from({ length: LINKS_PER_RUN }, (_, i) =>
        add(GEO.box, 0x525951, [1.21, 0.14, 0.36], [2.15 * w * s, height, (i - 5) * 0.66 * l]),
      ),
    );
    for (const link of links) markTankDetail(link);
    return { belt, links, batch: instanceTrackLinks(root, links), atRest: placesOf(belt, links) };
  });

  for (const s of SIDES) {
    // A bunker has three separate plates on each side where other models have one long strip.
    if (bunker) {
      for (const j of [-1, 0, 1]) painted(GEO.box, H, [0.3, 1.15, 1.8], [2.72 * w * s, 1.52, j * 2.2]);
    } else {
      painted(GEO.box, H, [0.28, 0.32, 6.4 * l], [2.32 * w * s, 1.84, 0]);
    }
    add(GEO.box, D, [0.75, 0.65, 1.25], [1.62 * w * s, 2.72, -1.5 * l]);
    add(GEO.box, 0xb3b6a3, [0.35, 0.15, 0.35], [1.45 * w * s, 0.82, 3.64 * l]);
    add(GEO.box, 0xffd98a, [0.34, 0.3, 0.18], [1.55 * w * s, 2.08, 3.46 * l]);
    if (bunker) {
      for (const j of [0, 1, 2]) painted(GEO.box, H, [0.25, 0.75, 0.7], [2.05 * s, 0.85, -0.9 + 0.85 * j], turret);
    }
  }
  const hull = painted(GEO.bevel, H, [4.5 * w, 1.5, 6.8 * l], [0, 1.8, 0]);
  painted(GEO.box, H, [4.2 * w, 0.72, 1.8], [0, 1.93, 3.1 * l]).rotation.x = 0.32;
  add(GEO.box, D, [3.9 * w, 0.2, 1.6], [0, 2.62, -2.3 * l]);
  for (let i = 0; i < 5; i++) add(GEO.box, 0x9b9f8c, [3.35 * w, 0.08, 0.08], [0, 2.76, -2.9 * l + 0.23 * i]);
  add(GEO.cyl6, D, [1.15, 0.35, 1.15], [0, 1.95, -3.55 * l]).rotation.x = QUARTER;

  const turretBody = painted(bunker ? GEO.box : GEO.bevel, T, [3.3 * k, 1.35, 3.7 * k], [0, 0.7, 0], turret);
  painted(GEO.box, T, [1.8, 1.1, 1.5], [0, 0.7, 2.1], turret);
  painted(GEO.cyl6, T, [1.05, 0.28, 1.05], [-0.5, 1.5, -0.5], turret);
  add(GEO.box, 0x252e2a, [0.64, 0.26, 0.32], [0.67, 1.55, 0.4], turret);
  if (scout) add(GEO.box, D, [1.4, 0.6, 0.7], [0, 0.9, -2.05], turret);
  const aerial = add(GEO.cyl, 0x24282a, [0.06, scout ? 3.3 : 2.7, 0.06], [1.32, 2.5, -1.12], turret);
  aerial.castShadow = false;

  const plates: Mesh[] = [];
  if (entry.cosmetic) {
    for (const s of SIDES) {
      add(GEO.box, second, [0.025, 0.12, 5.4 * l], [2.264 * w * s, 2.1, -0.1]);
      add(GEO.box, second, [0.025, 0.09, 2.7 * k], [1.658 * k * s, 1.12, 0], turret);
      // Every plate has a geometry of its own, hence the list for `dispose`. It sits at 1.668 k,
      // just outside the turret's half width of 3.3 k / 2 = 1.65 k, and turns to face outwards on
      // its side.
      const plate = new Mesh(new PlaneGeometry(1.35 * k, 0.68 * k), paint.numberDecalMaterial(skin));
      plate.position.set(1.668 * k * s, 0.7, -0.25);
      plate.rotation.y = QUARTER * s;
      // Keeps the plate out of `fragmentMeshes`, so it never counts as a piece that breaks off.
      plate.userData.visualOnly = true;
      turret.add(plate);
      plates.push(plate);
    }
    add(GEO.box, second, [0.35, 0.022, 1.2], [0, 2.566, 2.28 * l]);
  }

  // `prepareTankDebris` uses the same two thicknesses for the gun's collision box; change them
  // together.
  const calibre = bunker ? 0.48 : 0.32;
  // A length of 5.2 centred at 2.6 puts the rear end on the pivot. The muzzle block ends at 5 +
  // 0.325 = 5.325, so the tip at 5.4 lies just in front of it.
  const barrel = add(GEO.cyl6, D, [calibre, 5.2, calibre], [0, 0, 2.6], recoil);
  barrel.rotation.x = QUARTER;
  const muzzle = add(GEO.box, D, [bunker ? 0.75 : 0.48, 0.48, 0.65], [0, 0, 5], recoil);
  add(GEO.box, 0x131919, [0.25, 0.22, 0.035], [0, 0, 5.34], recoil);
  if (bunker) add(GEO.box, 0xb3b6a3, [0.14, 0.65, 0.14], [0.39, 0, 5], recoil);
  const muzzleTip = new Object3D();
  muzzleTip.position.z = 5.4;
  recoil.add(muzzleTip);
  const contact = addContactDisc(root, tank);

  // Details must hang on the three meshes before they are baked. The baked meshes share one
  // material, made for this tank alone.
  decorateTankModel(hull, turretBody, barrel, tank, H);
  const decorated = [hull, turretBody, barrel];
  const detailMaterial = new MeshStandardMaterial({ vertexColors: true, flatShading: true, roughness: 0.82 });
  const baked = decorated.map((mesh) => bakeDetails(mesh, detailMaterial));

  const releaseTracks = (): void => {
    for (const { batch } of trackBelts) batch.materialize();
  };
  const rig: TankRig = {
    g: root,
    turret,
    pivot,
    recoil,
    muzzleTip,
    barrel,
    muzzle,
    wheels,
    contact,
    trackBelts,
    model,
    skin,
    detailBoxes: decorated.reduce((sum, mesh) => sum + detailCount(mesh), 0),
    // Another skin moves a new rig's parts into the old root, so the root is read at the call.
    fragmentMeshes: (from = rig.g) => fragmentMeshes(from),
    syncTracks() {
      for (const { batch } of trackBelts) batch.sync();
    },
    materializeTracks: releaseTracks,
    // Tracks are released first. The shapes in `GEO` and the materials from `paint` came in from
    // the caller and stay untouched, as other tanks may be using them.
    dispose() {
      releaseTracks();
      for (const mesh of [...plates, ...baked]) mesh?.geometry.dispose();
      detailMaterial.dispose();
    },
  };
  return rig;
}
