import {
  type BufferAttribute,
  Color,
  InstancedMesh,
  Matrix4,
  Mesh,
  type MeshStandardMaterial,
  type Object3D,
  ShaderMaterial,
  Triangle,
} from 'three';

/**
 * How many square metres of each colour a model wears, inside and out, and how many of them throw a shadow: what a picture
 * in greys is too coarse to tell.
 */
export function paintsOf(model: Object3D): string {
  model.updateWorldMatrix(true, true);
  const areas = new Map<string, number>();
  const face = new Triangle();
  const [matrix, colour, painted] = [new Matrix4(), new Color(), new Color()];
  const addCopy = ({ geometry: { index, attributes }, material, castShadow }: Mesh, tint?: Color): void => {
    const { color, vertexColors } = material as MeshStandardMaterial;
    const corner = (at: number): number => index?.getX(at) ?? at;
    for (let at = 0; at < (index ?? attributes.position!).count; at += 3) {
      face.setFromAttributeAndIndices(attributes.position!, corner(at), corner(at + 1), corner(at + 2));
      for (const place of [face.a, face.b, face.c]) place.applyMatrix4(matrix);
      colour.copy(color);
      if (vertexColors) colour.multiply(painted.fromBufferAttribute(attributes.color as BufferAttribute, corner(at)));
      if (tint) colour.multiply(tint);
      for (const name of [colour.getHexString(), ...(castShadow ? ['shadow'] : [])]) {
        areas.set(name, (areas.get(name) ?? 0) + face.getArea());
      }
    }
  };
  model.traverseVisible((node) => {
    if (!(node instanceof Mesh) || node.layers.mask === 0 || node.material instanceof ShaderMaterial) return;
    const copies = node instanceof InstancedMesh ? node.count : 1;
    for (let copy = 0; copy < copies; copy++) {
      matrix.identity();
      if (node instanceof InstancedMesh) node.getMatrixAt(copy, matrix);
      matrix.premultiply(node.matrixWorld);
      const tint = node instanceof InstancedMesh && node.instanceColor;
      addCopy(node, tint ? painted.clone().fromArray(tint.array, 3 * copy) : undefined);
    }
  });
  return [...areas]
    .filter(([, area]) => area > 0.05)
    .sort(([a], [b]) => (a < b ? -1 : 1))
    .map(([name, area]) => `${name} ${Number(area.toPrecision(3))}`)
    .join(', ');
}
