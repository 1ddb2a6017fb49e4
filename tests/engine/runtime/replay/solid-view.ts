import { type Camera, type Mesh, MeshBasicMaterial, type Object3D } from 'three';
import type { FlatGame } from '../../../../src/engine/runtime/start/flat-game';
import type { FakeHost } from '../../../play/fake-host';
import { litView } from '../../../play/lit-view';

/** Plants grow round whatever is looked at, and a replay has neither chips nor scars on the ground nor rings of light. */
function isPassing(node: Object3D): boolean {
  if (node.name === 'chips' || node.parent?.name === 'undergrowth') return true;
  const { material } = node as Mesh;
  return material instanceof MeshBasicMaterial && material.transparent && !material.depthWrite;
}

function solidView(scene: Object3D, camera: Camera): string {
  const left: Object3D[] = [];
  scene.traverseVisible((node) => {
    if (isPassing(node)) left.push(node);
  });
  for (const node of left) node.visible = false;
  const view = litView(scene, camera);
  for (const node of left) node.visible = true;
  return view;
}

/** The next frame, with only what a replay shows as well, from the game's own camera or with another eye. */
export function nextView({ stage }: FlatGame, host: FakeHost, eye = stage.camera): string {
  const { renderer } = stage;
  const { render } = renderer;
  let view = '';
  renderer.render = (drawn) => {
    view = solidView(drawn, eye);
  };
  host.frame();
  renderer.render = render;
  return view;
}
