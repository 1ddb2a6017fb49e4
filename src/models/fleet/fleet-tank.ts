import { type Group, Mesh, type Object3D, PlaneGeometry } from 'three';
import type { TankClassId } from '../../catalogues/ids';
import { type TankClass, TankClassTable } from '../../catalogues/tank-classes';
import { markTankDetail } from '../details/detail-nodes';
import { skinEntry } from '../tanks/pattern-canvas';
import { RunningTrack } from '../tanks/running-track';
import { prepareTankDebris, shareTankMass } from '../tanks/tank-debris';
import type { TankPaint } from '../tanks/tank-paint';
import { addContactDisc, fragmentMeshes } from '../tanks/tank-parts';
import type { TankRig, TrackBelt } from '../tanks/tank-rig';
import { instanceTrackLinks, placesOf } from '../tanks/track-links';
import type { FleetForms } from './fleet-forms';

const LINKS = 22;
const WHEELS = 5;

/** A tank from its model file; undefined while that file is not loaded. */
export function buildFleetTank(
  forms: FleetForms,
  paint: TankPaint,
  model: TankClassId,
  skin: string,
): TankRig | undefined {
  const template = forms.fleetTankRoot(model);
  if (!template) return undefined;
  const tank = TankClassTable[model];
  const root = template.clone(true) as Group;
  root.name = `Blender ${model}`;
  root.userData.modelSource = 'blender-glb';
  const material = paint.fleetPaintMaterial(skin);
  for (const mesh of fragmentMeshes(root)) {
    mesh.material = material;
    mesh.castShadow = true;
    mesh.receiveShadow = true;
  }
  root.updateMatrixWorld(true);

  const trackBelts: TrackBelt[] = [];
  const wheels: Mesh[] = [];
  const running: RunningTrack[] = [];
  for (const side of ['L', 'R'] as const) {
    const track = takeTrack(root, model, side);
    const discs = takeWheels(root, side);
    wheels.push(...discs);
    running.push(new RunningTrack(track, discs[WHEELS >> 1]!));
    track.batch.sync();
    trackBelts.push({ ...track, atRest: placesOf(track.belt, track.links) });
  }

  const turret = find<Object3D>(root, 'Turret');
  const gun = find<Mesh>(root, 'Recoil_GunMesh');
  const plates = skinEntry(skin).cosmetic ? addNumberPlates(turret, paint, skin, tank) : [];
  const contact = addContactDisc(root, tank);
  shareTankMass(fragmentMeshes(root), tank.mass);
  prepareTankDebris(root, model);
  root.updateMatrixWorld(true);

  let inOnePiece = true;
  const rig: TankRig = {
    g: root,
    turret,
    pivot: find(root, 'GunPivot'),
    recoil: find(root, 'Recoil'),
    muzzleTip: find(root, 'MuzzleTip'),
    barrel: gun,
    muzzle: gun,
    wheels,
    contact,
    trackBelts,
    model,
    skin,
    source: 'blender-glb',
    detailBoxes: template.userData.detail_parts ?? 0,
    // Another skin moves a new rig's parts into the old root, so the root is read at the call.
    fragmentMeshes: (from = rig.g) => fragmentMeshes(from),
    syncTracks() {
      if (!inOnePiece) return;
      for (const track of running) track.update();
      for (const { batch } of trackBelts) batch.sync();
    },
    materializeTracks() {
      inOnePiece = false;
      for (const { batch } of trackBelts) batch.materialize();
    },
    dispose() {
      inOnePiece = false;
      for (const { batch } of trackBelts) batch.dispose();
      for (const plate of plates) plate.geometry.dispose();
      material.dispose();
    },
  };
  return rig;
}

function find<Node extends Object3D>(root: Object3D, name: string): Node {
  const node = root.getObjectByName(name);
  if (!node) throw new Error(`Tank model ${root.name}: no node "${name}"`);
  return node as Node;
}

/** The first mesh of a holder takes its place under the root. */
function takeMesh(root: Object3D, name: string): Mesh {
  const holder = find(root, name);
  const mesh = holder.children.find((child) => (child as Mesh).isMesh) as Mesh | undefined;
  if (!mesh) throw new Error(`Tank model ${root.name}: no mesh under "${name}"`);
  root.attach(mesh);
  holder.removeFromParent();
  return mesh;
}

function takeTrack(root: Object3D, model: string, side: 'L' | 'R'): Omit<TrackBelt, 'atRest'> {
  const belt = takeMesh(root, `Track_${side}`);
  const links = Array.from({ length: LINKS }, (_, index) => {
    const link = root.getObjectByName(`Link_${side}_${index}`) as Mesh | undefined;
    if (!link?.isMesh) throw new Error(`Missing tread ${model}/${side}/${index}`);
    root.attach(link);
    markTankDetail(link);
    return link;
  });
  const { geometry } = links[0]!;
  for (const link of links) link.geometry = geometry;
  return { belt, links, batch: instanceTrackLinks(root, links), baseHeight: belt.scale.y };
}

function takeWheels(root: Object3D, side: 'L' | 'R'): Mesh[] {
  const wheels = Array.from({ length: WHEELS }, (_, index) => takeMesh(root, `Wheel_${side}_${index}`));
  const { geometry } = wheels[0]!;
  for (const wheel of wheels) {
    wheel.geometry = geometry;
    wheel.userData.restY = wheel.position.y;
  }
  return wheels;
}

function addNumberPlates(turret: Object3D, paint: TankPaint, skin: string, { turret: size }: TankClass): Mesh[] {
  return [-1, 1].map((side) => {
    const plate = new Mesh(new PlaneGeometry(0.57 * size, 0.29 * size), paint.numberDecalMaterial(skin));
    plate.position.set((side * 1.942 * size) / 1.2, 0.58, (-1.63 * size) / 1.2);
    plate.rotation.y = (side * Math.PI) / 2;
    plate.userData.visualOnly = true;
    turret.add(plate);
    return plate;
  });
}
