import type { QualityLevel } from '../../../catalogues/ids';
import { QualityPresets, qualityIndex } from '../../../catalogues/quality-levels';
import type { EngineHost } from '../../contracts/engine-host';
import { freeShadowMap } from '../../rendering/shadow-maps';
import type { SurfaceCulling } from './drawing/surface-culling';
import type { SurfaceStage } from './drawing/surface-stage';
import type { QualitySetting } from './quality-setting';

interface QualityControlParts {
  host: Pick<EngineHost, 'config' | 'storage' | 'device' | 'page' | 'viewport'>;
  mobileDevice: boolean;
  stage: Pick<SurfaceStage, 'renderer' | 'sun' | 'fog'>;
  quality: QualitySetting;
  /** Takes the level over for smoke and flashes. */
  combatEffects: { quality: number };
  culling: SurfaceCulling;
  /** Half the map's width, m: a wide map has thinner air. */
  half: number;
}

/** Half the side of the ground that the sun's shadows cover, m. */
const SHADOW_REACH = 108;
/** Fog begins and ends a little farther than the air was mixed for. */
const CLEAR_AIR = 1.18;

export class QualityControl {
  constructor(private readonly parts: QualityControlParts) {
    const { list } = this;
    list?.addEventListener('change', () => this.choose(list.value));
  }

  /** Whatever is no level keeps the present one. */
  choose(value: unknown): QualityLevel {
    const { quality, culling } = this.parts;
    quality.level = qualityIndex(value, quality.level);
    this.apply();
    culling.refresh();
    return quality.level;
  }

  apply(): void {
    const { host, quality, combatEffects } = this.parts;
    const { level } = quality;
    combatEffects.quality = level;
    this.sizePicture();
    this.sizeShadows(QualityPresets[level].shadow);
    this.applyFog();
    host.storage.setItem('tank_quality', level);
    host.config.quality = level;
    const { list } = this;
    if (list) list.value = String(level);
    host.page.text('graphics-quality', QualityPresets[level].description);
  }

  /** In the settings. */
  private get list(): HTMLSelectElement | undefined {
    return this.parts.host.page.element<HTMLSelectElement>('quality');
  }

  private sizePicture(): void {
    const { host, mobileDevice, stage } = this.parts;
    const { width, height } = host.viewport();
    stage.renderer.setPixelRatio(Math.min(host.device.pixelRatio, mobileDevice ? 1.25 : 1.9));
    stage.renderer.setSize(width, height);
    stage.renderer.shadowMap.enabled = true;
  }

  private sizeShadows(size: number): void {
    const { sun } = this.parts.stage;
    const { shadow } = sun;
    if (shadow.mapSize.x !== size) {
      freeShadowMap(shadow);
      shadow.mapSize.set(size, size);
    }
    shadow.camera.left = shadow.camera.bottom = -SHADOW_REACH;
    shadow.camera.right = shadow.camera.top = SHADOW_REACH;
    shadow.camera.updateProjectionMatrix();
    sun.castShadow = true;
  }

  private applyFog(): void {
    const { stage, half } = this.parts;
    const [near, far] = half > 240 ? [210, 850] : [150, 565];
    stage.fog.near = near * CLEAR_AIR;
    stage.fog.far = far * CLEAR_AIR;
  }
}
