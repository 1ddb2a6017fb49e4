/*
 * Loads the tank models and shaped parts once and hands them out by name. loadFleetAssets starts
 * all the files together; each result is normalised and then stored in a map, from which the
 * getters read. Until a form has arrived, callers get their own geometry back, so models can be
 * built at any time, but those built early keep the plain shape. Forms are shared between callers,
 * not copied.
 */
import type { BufferGeometry, Object3D } from 'three';
import { GLTFLoader } from 'three/addons/loaders/GLTFLoader.js';
import type { TankClassId } from '../../catalogues/ids';
import { convexPlanes } from '../kit/convex-planes';
import { meshesUnder } from '../kit/meshes-under';
import type { FleetAssetState, FleetForms } from './fleet-forms';
import { addPaintMasks, addTopDownPlaces, normalizeFleetMesh } from './fleet-mesh-normalisation';

/**
 * Names the folder of the model files as well as the reported version, so the two change together.
 */
const VERSION = 'fleet-1.16';

const tankIds: readonly TankClassId[] = ['bunker', 'worker', 'scout'];
/**
 * Covers all the names that formName can return, so after a successful load none of them falls
 * back.
 */
const requiredForms = ['armor', 'panel', 'wing', 'cylinder', 'wheel', 'nose', 'cabin', 'airbody', 'canopy'];

/** Structures of other kinds are built from plain boxes, cylinders and cones. */
export const fleetFormKinds: ReadonlySet<string> = new Set([
  'plane',
  'helicopter',
  'ufo',
  'submarine',
  'icebreaker',
  'cruiser',
  'rocket',
  'pocketrocket',
  'miniport',
  'launchpad',
  'launchtower',
  'fuel',
  'pocketfuel',
  'launchfuel',
  'generator',
  'pocketgenerator',
  'airdefense',
  'gondola',
  'cable-station',
  'silo',
  'silo-hatch',
  'big-radar',
]);

const cabinTags = new Set(['cabin', 'cockpit', 'turret']);
const panelTags = new Set(['rail', 'deck', 'skin', 'mark', 'floor', 'fin', 'brace', 'reflector']);

/** Yields the scene of one model file. */
type LoadScene = (file: string) => Promise<Object3D>;

/** The model files lie beside the page, whatever folder it is published in. */
export function modelsBeside(page: string): LoadScene {
  const loader = new GLTFLoader();
  // Resolving against the page replaces whatever follows its last slash: a page at
  // /game/index.html reads from /game/models/.
  return async (file) => (await loader.loadAsync(new URL(`models/${VERSION}/${file}`, page).href)).scene;
}

/** The page's one store of model files: loaded once, kept for good. */
export class FleetLibrary implements FleetForms {
  private readonly tanks = new Map<string, Object3D>();
  private readonly forms = new Map<string, BufferGeometry>();
  /**
   * Counts forms handed out; requests answered with the fallback are not included.
   */
  private readonly uses = new Map<string, number>();
  private loading?: Promise<void>;

  constructor(private readonly loadScene: LoadScene) {}

  /** Every call awaits the same load; one that failed stays failed. */
  loadFleetAssets(): Promise<void> {
    // The promise is stored before anything is awaited, so a second call in the meantime joins the
    // first. A rejected promise is kept too, which rules out a retry.
    this.loading ??= this.loadAll();
    return this.loading;
  }

  fleetTankRoot(id: string): Object3D | undefined {
    return this.tanks.get(id);
  }

  fleetForm(name: string, fallback: BufferGeometry): BufferGeometry {
    const form = this.forms.get(name);
    if (!form) return fallback;
    this.uses.set(name, (this.uses.get(name) ?? 0) + 1);
    return form;
  }

  fleetFormFor(kind: string, tag: string, geometry: BufferGeometry): BufferGeometry {
    // The choice goes by the type of the geometry passed in, so callers must pass the original
    // box, cylinder or cone.
    const name = fleetFormKinds.has(kind) ? formName(kind, tag, geometry.type) : undefined;
    return name ? this.fleetForm(name, geometry) : geometry;
  }

  fleetAssetState(): FleetAssetState {
    // Lists and counts are fresh copies; changing them leaves the library as it is.
    return {
      version: VERSION,
      tanks: [...this.tanks.keys()],
      geometry: this.forms.size,
      usage: Object.fromEntries(this.uses),
    };
  }

  private async loadAll(): Promise<void> {
    // The first failure rejects the whole load, but the other files carry on, and what they store
    // can still be used.
    await Promise.all([...tankIds.map((id) => this.loadTank(id)), this.loadForms()]);
  }

  private async loadTank(id: TankClassId): Promise<void> {
    const root = (await this.loadScene(`${id}.glb`)).getObjectByName('TankRoot');
    // Also catches a missing TankRoot, since the optional call then yields undefined.
    if (!root?.getObjectByName('MuzzleTip')) throw new Error(`Incomplete Blender rig: ${id}`);
    for (const mesh of meshesUnder(root)) {
      normalizeFleetMesh(mesh);
      addPaintMasks(mesh.geometry);
    }
    root.updateMatrixWorld(true);
    // Stored last, so a tank whose preparation throws is not handed out half done.
    this.tanks.set(id, root);
  }

  private async loadForms(): Promise<void> {
    for (const mesh of meshesUnder(await this.loadScene('tech.glb'))) {
      normalizeFleetMesh(mesh);
      const { geometry, name } = mesh;
      addTopDownPlaces(geometry);
      // Replaces all earlier user data. Hit tests read fleetPlanes through formPlanes and use the
      // bounding box when it is undefined.
      geometry.userData = { fleetGeometry: name, fleetPlanes: convexPlanes(geometry) };
      this.forms.set(name, geometry);
    }
    // Runs after storing, so the forms that did arrive stay available even when this throws.
    const missing = requiredForms.find((name) => !this.forms.has(name));
    if (missing) throw new Error(`Missing Blender form ${missing}`);
  }
}

/**
 * The order of the tests matters: a box tagged 'core' becomes 'airbody' in a plane but 'armor' in
 * a rocket, and 'armor' takes any box tag not caught before. Other geometry types get no form and
 * keep their shape.
 */
function formName(kind: string, tag: string, type: string): string | undefined {
  switch (type) {
    case 'BoxGeometry':
    case 'RoundedBoxGeometry':
      if (tag === 'wing' || tag === 'tail') return 'wing';
      if (kind === 'plane' && (tag === 'fuselage' || tag === 'core')) return 'airbody';
      if (cabinTags.has(tag)) return 'cabin';
      return panelTags.has(tag) ? 'panel' : 'armor';
    case 'CylinderGeometry':
      return tag === 'gear' ? 'wheel' : 'cylinder';
    case 'ConeGeometry':
      return tag === 'canopy' ? 'canopy' : 'nose';
    default:
      return undefined;
  }
}
