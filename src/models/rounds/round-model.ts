import {
  AdditiveBlending,
  CanvasTexture,
  Group,
  type Material,
  Mesh,
  MeshBasicMaterial,
  MeshStandardMaterial,
  RepeatWrapping,
  SRGBColorSpace,
  type Texture,
  Vector3,
} from 'three';
import type { AmmoId, RoundSkinId } from '../../catalogues/ids';
import { type RoundShape, RoundShapeTable, RoundSkinTable } from '../../catalogues/round-skins';
import { getOrMake } from '../../math/maps';
import type { Point3 } from '../../math/vectors';
import type { MakeCanvas } from '../tanks/pattern-canvas';
import { flamePlace, type RoundGeometry, type RoundMaterial, roundGeometry } from './round-geometry';
import { BODY_HEIGHT, BODY_WIDTH, FACE_HEIGHT, FACE_WIDTH, paintBody, paintFace } from './round-paint';

/** What a round's group carries in its `userData`. */
interface RoundMarks {
  /** The ids that were asked for, known or not. */
  id: string;
  skin: string;
  shape: Readonly<RoundShape>;
  /** Rolls and wobbles about the round's axis; holds every mesh. */
  spin: Group;
  /** Number of meshes. */
  meshes: number;
  flame?: Mesh;
}

/** A round as it is drawn: its nose points along +z. */
export type RoundModel = Group & { userData: RoundMarks };

type SkinMaterials = Readonly<Record<RoundMaterial, Material>>;

const NOSE = new Vector3(0, 0, 1);
const heading = new Vector3();

const ammoOf = (id: string): AmmoId => (Object.hasOwn(RoundShapeTable, id) ? (id as AmmoId) : 'ap');
const skinOf = (id: string): RoundSkinId => (Object.hasOwn(RoundSkinTable, id) ? (id as RoundSkinId) : 'factory');

/** Builds every round that is drawn. Geometries, materials and textures are made once and shared for good. */
export class RoundModels {
  private readonly geometries = new Map<AmmoId, RoundGeometry>();
  private readonly materials = new Map<RoundSkinId, SkinMaterials>();
  private readonly steel = new MeshStandardMaterial({ color: 0x9baab2, roughness: 0.28, metalness: 0.8 });
  private readonly copper = new MeshStandardMaterial({ color: 0xca884f, roughness: 0.32, metalness: 0.73 });
  private readonly nozzle = new MeshStandardMaterial({ color: 0x192227, roughness: 0.55, metalness: 0.75 });

  constructor(private readonly makeCanvas: MakeCanvas) {}

  /** Whoever is done with a round only takes it out of the scene. */
  buildRoundModel(id = 'ap', skin = 'factory'): RoundModel {
    const ammo = ammoOf(id);
    const shape = RoundShapeTable[ammo];
    const materials = this.materialsOf(skinOf(skin));
    const spin = new Group();
    const marks: RoundMarks = { id, skin, shape, spin, meshes: 0 };
    for (const [material, geometry] of getOrMake(this.geometries, ammo, () => roundGeometry(ammo, shape))) {
      const mesh = new Mesh(geometry, materials[material]);
      if (material === 'flame') {
        mesh.position.z = flamePlace(shape);
        marks.flame = mesh;
      }
      spin.add(mesh);
    }
    marks.meshes = spin.children.length;
    const model = new Group().add(spin);
    model.userData = marks;
    return model as RoundModel;
  }

  /** The round's body with title and ornaments; undefined where nothing is drawn. */
  roundPaintTexture(skin: string): Texture | undefined {
    return (this.materialsOf(skinOf(skin)).shell as MeshStandardMaterial).map ?? undefined;
  }

  /** The nose with its faces. */
  roundFaceTexture(skin: string): Texture | undefined {
    return (this.materialsOf(skinOf(skin)).nose as MeshStandardMaterial).map ?? undefined;
  }

  private materialsOf(id: RoundSkinId): SkinMaterials {
    const known = this.materials.get(id);
    if (known) return known;
    const skin = RoundSkinTable[id];
    const isGlazed = id === 'porcelain';
    const materials: SkinMaterials = {
      shell: painted(
        this.paint(BODY_WIDTH, BODY_HEIGHT, (pen) => paintBody(pen, id, skin)),
        skin.base,
        isGlazed ? { roughness: 0.24, metalness: 0.08 } : { roughness: 0.48, metalness: 0.58 },
      ),
      nose: painted(
        this.paint(FACE_WIDTH, FACE_HEIGHT, (pen) => paintFace(pen, skin)),
        skin.base,
        { roughness: 0.55, metalness: 0.18 },
      ),
      steel: this.steel,
      copper: this.copper,
      nozzle: this.nozzle,
      accent: new MeshStandardMaterial({ color: skin.accent, roughness: 0.35, metalness: 0.4 }),
      hot: new MeshStandardMaterial({
        color: skin.accent,
        emissive: skin.accent,
        emissiveIntensity: 2,
        roughness: 0.35,
        metalness: 0,
      }),
      flame: new MeshBasicMaterial({
        color: id === 'graffiti' ? 0xff92d2 : 0xa3e9ff,
        transparent: true,
        opacity: 0.65,
        depthWrite: false,
        blending: AdditiveBlending,
      }),
    };
    this.materials.set(id, materials);
    return materials;
  }

  private paint(width: number, height: number, draw: (pen: CanvasRenderingContext2D) => void): Texture | undefined {
    const canvas = this.makeCanvas(width, height);
    const pen = canvas?.getContext('2d');
    if (!canvas || !pen) return undefined;
    draw(pen);
    const texture = new CanvasTexture(canvas);
    texture.colorSpace = SRGBColorSpace;
    texture.anisotropy = 4;
    // Wings and staves take their paint from beyond the edges.
    texture.wrapS = texture.wrapT = RepeatWrapping;
    return texture;
  }
}

function painted(
  map: Texture | undefined,
  base: string,
  surface: { roughness: number; metalness: number },
): MeshStandardMaterial {
  return new MeshStandardMaterial(map ? { map, ...surface } : { color: base, ...surface });
}

/** Places a round with its nose along its velocity, rolled and wobbling as after so many seconds of flight. */
export function poseRoundModel(model: RoundModel, position: Point3, velocity: Point3, time: number): void {
  const { shape, spin, flame } = model.userData;
  model.position.copy(position);
  heading.copy(velocity).normalize();
  if (heading.lengthSq() > 0) model.quaternion.setFromUnitVectors(NOSE, heading);
  const roll = time * shape.spin;
  spin.rotation.set(0.018 * Math.sin(0.45 * roll), 0.018 * Math.cos(0.45 * roll), roll);
  spin.position.set(shape.wobble * Math.cos(roll), shape.wobble * Math.sin(roll), 0);
  if (flame) flame.scale.z = 0.75 + 0.13 * Math.sin(47 * time);
}
