import {
  type BufferAttribute,
  Color,
  InstancedMesh,
  Matrix4,
  Mesh,
  type MeshStandardMaterial,
  type Object3D,
  ShaderMaterial,
  Vector3,
} from 'three';

export interface PaintedFace {
  readonly mesh: Mesh;
  readonly corners: [Vector3, Vector3, Vector3];
  /** Before any light falls on it; the next face has the same object. */
  readonly colour: Color;
  /** Its corners run the other way round. */
  readonly isMirrored: boolean;
}

/** Every face that a model shows, also those of copies, with its corners taken from the world into other axes. */
export function visitFaces(model: Object3D, into: Matrix4, visit: (face: PaintedFace) => void): void {
  const matrix = new Matrix4();
  const [colour, painted] = [new Color(), new Color()];
  const visitCopy = (mesh: Mesh, tint?: Color): void => {
    const { index, attributes, groups } = mesh.geometry;
    const materials = [mesh.material].flat() as MeshStandardMaterial[];
    const isMirrored = matrix.determinant() < 0;
    for (let at = 0; at < (index ?? attributes.position!).count; at += 3) {
      // Debris wears several.
      const group =
        materials.length > 1 ? groups.find(({ start, count }) => at >= start && at < start + count) : undefined;
      const { color, vertexColors } = materials[group?.materialIndex ?? 0]!;
      const paints = vertexColors && (attributes.color as BufferAttribute);
      const places = [at, at + 1, at + 2].map((corner) => index?.getX(corner) ?? corner);
      const corners = places.map((place) => mesh.getVertexPosition(place, new Vector3()).applyMatrix4(matrix));
      colour.copy(color);
      if (paints) colour.multiply(painted.fromBufferAttribute(paints, places[0]!));
      if (tint) colour.multiply(tint);
      visit({ mesh, corners: corners as PaintedFace['corners'], colour, isMirrored });
    }
  };
  model.traverseVisible((node) => {
    // A glass shell has a shader of its own, and lets its inside be seen.
    if (!(node instanceof Mesh) || node.layers.mask === 0 || node.material instanceof ShaderMaterial) return;
    const place = new Matrix4().multiplyMatrices(into, node.matrixWorld);
    if (!(node instanceof InstancedMesh)) {
      matrix.copy(place);
      visitCopy(node);
      return;
    }
    for (let copy = 0; copy < node.count; copy++) {
      node.getMatrixAt(copy, matrix);
      matrix.premultiply(place);
      visitCopy(node, node.instanceColor ? new Color().fromArray(node.instanceColor.array, 3 * copy) : undefined);
    }
  });
}
