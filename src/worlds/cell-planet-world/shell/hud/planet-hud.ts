import type { Camera } from 'three';
import { ActivityMarker } from './activity-marker';
import { AtlasPanel } from './atlas-panel';
import { markedPlace } from './frontier-readings';
import type { HudWorld } from './hud-world';
import { interact } from './interaction';
import { LaserButton } from './laser-button';
import { PlanetMinimap } from './minimap';
import type { PanelReadings } from './panel-readings';
import { panelTexts } from './panel-texts';
import type { PlanetPage } from './planet-page';
import { type PanelButton, PlanetPanel } from './planet-panel';
import { livingEnemies, readPanel } from './read-panel';

/** All that the planet puts on the page. */
export class PlanetHud {
  readonly atlasPanel: AtlasPanel;
  readonly laserButton: LaserButton;
  readonly minimap: PlanetMinimap;
  private readonly panel: PlanetPanel;
  private readonly marker: ActivityMarker;

  constructor(private readonly world: HudWorld) {
    const { ctx, player, physics, terrain, cameras } = world;
    const { atlas } = cameras;
    const page: PlanetPage = ctx.supplies.page;
    this.panel = new PlanetPanel(page, (button) => this.press(button));
    this.marker = new ActivityMarker(page, physics);
    this.atlasPanel = new AtlasPanel({
      page,
      atlas,
      radius: terrain.radius,
      siteOf: (regionId) => world.activities.siteOf(regionId),
      trackedPlace: () => world.activities.trackedPlace,
      release: () => world.activities.track(null),
      act: (action, value) => cameras.atlasAction(action, value),
    });
    this.laserButton = new LaserButton(page, ctx.supplies.events, () => !ctx.paused() && player.alive && !atlas.active);
    this.minimap = new PlanetMinimap(world);
  }

  /** After entering, leaving, and the atlas's opening or closing. */
  showPanels(): void {
    const { ctx, clock, cameras } = this.world;
    const { active } = clock;
    for (const name of ['cell-world', 'cell-planet-world']) ctx.supplies.page.bodyClass(name, active);
    this.panel.show(active);
    this.laserButton.show(active);
    this.atlasPanel.show(cameras.atlas.active);
    this.marker.hide();
  }

  /** In each step: for the game's own HUD. */
  report(): void {
    this.world.ctx.hud({ enemies: livingEnemies(this.world) });
  }

  /** At once, without waiting for step or frame. */
  updateHud(): void {
    this.writePanel(readPanel(this.world));
    this.report();
  }

  /** Once a frame, after the camera has been placed. */
  write(camera: Camera): void {
    const { world } = this;
    const readings = readPanel(world);
    this.writePanel(readings);
    this.laserButton.write(world.laser);
    this.marker.place(camera, markedPlace(world, readings.devourer));
  }

  /** Key E, or with an action one of the panel's buttons. */
  interact(action?: string) {
    const result = interact(this.world, action);
    this.world.ctx.message(result.message);
    this.updateHud();
    return result;
  }

  private writePanel(readings: PanelReadings): void {
    const texts = panelTexts(readings);
    if (this.world.cameras.director.following) texts.buttons.camera.caption = 'Ракурс снаряда';
    this.panel.write(texts, this.world.player.power);
  }

  private press(button: PanelButton): void {
    const { world } = this;
    if (button === 'sight') world.gunnery.presetOrbit();
    else if (button === 'atlas') world.cameras.atlasMode.toggle();
    else if (button === 'camera') world.cameras.cycleCamera();
    else this.interact(button);
  }
}
