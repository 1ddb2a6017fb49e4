import type { Camera } from 'three';
import type { CellPlanet } from '../cell-planet';
import { ActivityMarker } from './activity-marker';
import { AtlasPanel } from './atlas-panel';
import { markedPlace } from './frontier-readings';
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

  constructor(private readonly planet: CellPlanet) {
    const { ctx, player, physics, radius, cameras } = planet;
    const { atlas } = cameras;
    const page: PlanetPage = ctx.supplies.page;
    this.panel = new PlanetPanel(page, (button) => this.press(button));
    this.marker = new ActivityMarker(page, physics);
    this.atlasPanel = new AtlasPanel({
      page,
      atlas,
      radius,
      siteOf: (regionId) => planet.activities.siteOf(regionId),
      act: (action, value) => cameras.atlasAction(action, value),
    });
    this.laserButton = new LaserButton(page, ctx.supplies.events, () => !ctx.paused() && player.alive && !atlas.active);
    this.minimap = new PlanetMinimap(planet);
  }

  /** After entering, leaving, and the atlas's opening or closing. */
  showPanels(): void {
    const { ctx, active, cameras } = this.planet;
    for (const name of ['cell-world', 'cell-planet-world']) ctx.supplies.page.bodyClass(name, active);
    this.panel.show(active);
    this.laserButton.show(active);
    this.atlasPanel.show(cameras.atlas.active);
    this.marker.hide();
  }

  /** In each step: for the game's own HUD. */
  report(): void {
    this.planet.ctx.hud({ enemies: livingEnemies(this.planet) });
  }

  /** At once, without waiting for step or picture. */
  updateHud(): void {
    this.writePanel(readPanel(this.planet));
    this.report();
  }

  /** Once a picture, after the camera has been placed. */
  write(camera: Camera): void {
    const { planet } = this;
    const readings = readPanel(planet);
    this.writePanel(readings);
    this.laserButton.write(planet.laser);
    this.marker.place(camera, markedPlace(planet, readings.devourer));
  }

  private writePanel(readings: PanelReadings): void {
    const texts = panelTexts(readings);
    if (this.planet.cameras.director.following) texts.buttons.camera.caption = 'Ракурс снаряда';
    this.panel.write(texts);
  }

  private press(button: PanelButton): void {
    const { planet } = this;
    if (button === 'sight') planet.gunnery.presetOrbit();
    else if (button === 'atlas') planet.cameras.atlasMode.toggle();
    else if (button === 'camera') planet.cameras.cycleCamera();
    else interact(planet, button);
  }
}
