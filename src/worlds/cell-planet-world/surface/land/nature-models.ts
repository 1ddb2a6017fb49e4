import {
  type BufferGeometry,
  ConeGeometry,
  CylinderGeometry,
  DodecahedronGeometry,
  Float32BufferAttribute,
  Group,
  MeshLambertMaterial,
} from 'three';
import { buildTreeModel, weatheredStone } from '../../../../engine/library';
import type { RandomStream } from '../../../../math/random-streams';
import { addMesh, listOf } from '../../../cell-creatures';
import type { TreeSite } from './nature-sites';

/** Of its own colour: the light that the bright ground throws back on a side without sun. */
const BOUNCE = 0.3;

function inDaylight(material: MeshLambertMaterial): MeshLambertMaterial {
  material.emissive.copy(material.color).multiplyScalar(BOUNCE);
  return material;
}

/** Radius 1. Its corners carry a tone: bleached on top, dark at the foot, and a little different on each face. */
function createStone(): BufferGeometry {
  const stone = new DodecahedronGeometry(1, 0);
  const { position, normal } = stone.attributes;
  const tones = listOf(position!.count, (corner) => {
    const tone =
      1.15 + 0.75 * position!.getY(corner) + 0.22 * Math.sin(9 * normal!.getX(corner) + 5 * normal!.getZ(corner));
    return [tone, tone ** 1.25, tone ** 1.4];
  });
  return stone.setAttribute('color', new Float32BufferAttribute(tones.flat(), 3));
}

/** Builds what grows and lies about, each upright on its own origin. The order of the draws makes the planet. */
export class NatureModels {
  private readonly stone = createStone();
  private readonly limb = new CylinderGeometry(0.3, 0.43, 1, 7);
  private readonly stem = new CylinderGeometry(0.07, 0.1, 1, 4);
  private readonly head = new ConeGeometry(0.25, 1, 3);
  private readonly granite = inDaylight(weatheredStone(0x898877));
  private readonly sandstone = inDaylight(new MeshLambertMaterial({ color: 0xa26842, vertexColors: true }));
  private readonly flesh = inDaylight(new MeshLambertMaterial({ color: 0x64834e, flatShading: true }));
  private readonly green = inDaylight(new MeshLambertMaterial({ color: 0x647d3d }));
  private readonly brown = inDaylight(new MeshLambertMaterial({ color: 0x8c633c }));

  constructor(private readonly random: RandomStream) {}

  tree({ species, biome }: TreeSite): Group {
    const { random } = this;
    const { g } = buildTreeModel({ species, height: 6.5 + 4.2 * random(), random, biome });
    return g.rotateY(2 * Math.PI * random());
  }

  rock(): Group {
    const { random } = this;
    const rock = new Group();
    addMesh(rock, this.stone, this.granite, [0, 0.2, 0], [1.8 + 2 * random(), 1 + 2 * random(), 1.4 + 2 * random()]);
    return rock;
  }

  cactus(): Group {
    const height = 2.7 + 2.8 * this.random();
    const cactus = new Group();
    const addLimb = (x: number, level: number, length: number, tilt = 0): void => {
      addMesh(cactus, this.limb, this.flesh, [x, level * height, 0], [1, length, 1]).rotation.z = tilt;
    };
    addLimb(0, 0.5, height);
    addLimb(-0.8, 0.45, 1.8, Math.PI / 2);
    addLimb(-1.55, 0.67, 0.43 * height);
    addLimb(0.75, 0.6, 1.5, Math.PI / 2);
    addLimb(1.4, 0.81, 0.3 * height);
    return cactus;
  }

  spire(): Group {
    const { random } = this;
    const spire = new Group();
    for (const x of [-2, 0, 2]) {
      const height = 3 + 6 * random();
      addMesh(spire, this.stone, this.sandstone, [x, 0.4 * height, random()], [1.8, 0.6 * height, 1.5 + random()]);
    }
    return spire;
  }

  reedBed(): Group {
    const { random } = this;
    const bed = new Group();
    for (let reed = 0; reed < 4; reed++) {
      const length = 1.8 + 1.7 * random();
      const x = 1.5 * (random() - 0.5);
      const z = 1.5 * (random() - 0.5);
      addMesh(bed, this.stem, this.green, [x, length / 2, z], [1, length, 1]);
      addMesh(bed, this.head, this.brown, [x, length, z], [0.7, 0.5, 0.7]);
    }
    return bed;
  }
}
