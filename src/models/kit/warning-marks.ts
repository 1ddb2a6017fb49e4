import {
  DoubleSide,
  Float32BufferAttribute,
  MeshBasicMaterial,
  type MeshBasicMaterialParameters,
  RingGeometry,
} from 'three';

interface Circle {
  readonly radius: number;
  /** Red, green, blue and opacity of its vertices. */
  readonly tint: readonly number[];
}

/** A level ring whose colour runs from circle to circle, the innermost first. Each has `segments` + 1 vertices. */
export function ringOfCircles(circles: readonly Circle[], segments: number): RingGeometry {
  const ring = new RingGeometry(1, 1, segments, circles.length - 1).rotateX(-Math.PI / 2);
  const places = ring.getAttribute('position');
  const colours = new Float32BufferAttribute(4 * places.count, 4);
  for (let index = 0; index < places.count; index++) {
    const { radius, tint } = circles[Math.floor(index / (segments + 1))]!;
    places.setXYZ(index, radius * places.getX(index), 0, radius * places.getZ(index));
    colours.set(tint, 4 * index);
  }
  return ring.setAttribute('color', colours);
}

/** For what warns the player: it keeps its colour in any light, hides nothing, and shows both sides in one draw call. */
export function warningMaterial(parameters: MeshBasicMaterialParameters): MeshBasicMaterial {
  return new MeshBasicMaterial({
    transparent: true,
    depthWrite: false,
    side: DoubleSide,
    forceSinglePass: true,
    toneMapped: false,
    ...parameters,
  });
}
