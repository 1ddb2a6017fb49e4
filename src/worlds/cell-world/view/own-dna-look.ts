import { Color, type Object3D } from 'three';
import { createOwnDnaWell, type OwnDnaWell } from '../../cell-creatures/bodies/own-dna-well';
import { createTextLabel, type TextLabel } from '../../cell-creatures/bodies/text-label';
import type { OwnDnaHit } from '../own-dna';
import type { ViewedSite } from '../site';

const LABELS = {
  alive: ['СВОЯ ДНК · ЗАЩИТИТЬ', 0xe1efba],
  critical: ['СВОЯ ДНК · ПОД УГРОЗОЙ', 0xf5bc94],
  dead: ['СВОЯ ДНК · ПОГАСЛА', 0xa17988],
} as const;
const CRITICAL_SHARE = 0.35;
const WITHERED = new Color(0x9b596b);
const PAIN = new Color(0xff9b82);
/** s */
const PULSE_TIME = 2.7;

/** A flash at each hit, and a second beat when its spark has come down the vein. */
function pulseOf(injuries: readonly OwnDnaHit[], clock: number): number {
  let pulse = 0;
  for (const { time } of injuries) {
    const age = clock - time;
    if (age < 0 || age >= PULSE_TIME) continue;
    pulse = Math.max(pulse, Math.exp(-3 * age), 0.8 * Math.exp(-(((age - 0.85) / 0.19) ** 2)));
  }
  return pulse;
}

/** The well and its label: the helix shortens, withers and goes out as the own DNA is hurt. */
export class OwnDnaLook {
  readonly well: OwnDnaWell;
  readonly label: TextLabel;
  labelState: keyof typeof LABELS | '' = '';
  private fraction = 1;
  private pulse = 0;
  private visibleRungs = 0;

  constructor(parent: Object3D, { ctx, height, layout }: ViewedSite) {
    const { x, z, radius } = layout.own;
    this.well = createOwnDnaWell(parent, height, layout.own);
    this.label = createTextLabel(parent, ctx.supplies.makeCanvas, ...LABELS.alive, 20);
    this.label.position.set(x, height(x, z) + 3.6, z - radius - 2);
  }

  update(clock: number, fraction: number, injuries: readonly OwnDnaHit[]): void {
    const isAlive = fraction > 0;
    this.fraction = fraction;
    this.pulse = isAlive ? pulseOf(injuries, clock) : 0;
    this.shapeHelix(clock, isAlive);
    this.tintHelix(isAlive);
    this.tintWell(clock, isAlive);
    const state = !isAlive ? 'dead' : fraction <= CRITICAL_SHARE ? 'critical' : 'alive';
    if (state === this.labelState) return;
    this.labelState = state;
    const [text, colour] = LABELS[state];
    this.label.userData.setText(text, colour);
  }

  state() {
    const { fraction, pulse, visibleRungs, well } = this;
    return { fraction, pulse, visibleRungs, nucleusAlive: well.nucleolus.visible, dnaVisible: well.dna.group.visible };
  }

  private shapeHelix(clock: number, isAlive: boolean): void {
    const { fraction } = this;
    const { dna, nucleolus } = this.well;
    const { parts, strands, group } = dna;
    dna.pose(0.22 * (1 - fraction));
    group.visible = nucleolus.visible = isAlive;
    group.rotation.y = -0.25 + 0.012 * Math.sin(0.8 * clock);
    this.visibleRungs = Math.ceil((parts.length - strands.length) * fraction);
    for (let index = strands.length; index < parts.length; index++) {
      parts[index]!.visible = index - strands.length < this.visibleRungs;
    }
    for (const { geometry } of strands) {
      geometry.setDrawRange(0, 6 * Math.floor(((geometry.index?.count ?? 0) * fraction) / 6));
    }
  }

  private tintHelix(isAlive: boolean): void {
    const { fraction, pulse, well } = this;
    for (const material of well.materials) {
      material.color
        .lerpColors(well.baseColours.get(material)!, WITHERED, 0.7 * (1 - fraction))
        .lerp(PAIN, 0.65 * pulse);
      material.emissive.copy(material.color).multiplyScalar(isAlive ? 0.23 + 0.22 * pulse : 0.025);
      material.emissiveIntensity = isAlive ? 0.5 : 0.08;
    }
  }

  private tintWell(clock: number, isAlive: boolean): void {
    const { fraction, pulse } = this;
    const { body, bodyScale, rim, cover, floor } = this.well;
    const glass = body.material.uniforms;
    body.scale.y = bodyScale.y * (isAlive ? 1 + 0.018 * Math.sin(1.25 * clock) : 0.28);
    glass.tint.value.setHex(isAlive ? 0x83dba8 : 0x4b3640).lerp(PAIN, 0.7 * pulse);
    glass.centre.value = isAlive ? 0.055 + 0.025 * (1 - fraction) : 0.025;
    glass.rim.value = isAlive ? 0.46 : 0.1;
    rim.material.color.setHex(isAlive ? 0xa8d8ad : 0x60444d).lerp(PAIN, 0.65 * pulse);
    rim.material.emissive.copy(rim.material.color).multiplyScalar(isAlive ? 0.15 + 0.4 * pulse : 0);
    cover.material.color.setHex(isAlive ? 0x70b7a1 : 0x512c3a);
    cover.material.opacity = isAlive ? 0.035 : 0.12;
    floor.material.color.setHex(isAlive ? 0x193e37 : 0x211c22);
  }
}
