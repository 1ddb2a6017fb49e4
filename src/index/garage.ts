import { ammoCycle } from '../catalogues/ammunition';
import type { AmmoId, MapId, RoundSkinId, SkinId, TankClassId } from '../catalogues/ids';
import { RoundShapeTable, RoundSkinTable } from '../catalogues/round-skins';
import { roundSpec } from '../catalogues/round-spec';
import { PatternTable, SkinTable } from '../catalogues/skins';
import { TankClassTable } from '../catalogues/tank-classes';
import type { GameState } from '../engine/contracts/korvant-game';
import type { GaragePreview } from './garage-preview';
import { garageTexts } from './garage-texts';
import type { MapNavigation } from './map-navigation';
import { markPressed, pageElement } from './page-element';
import type { PageShell } from './page-shell';

interface GarageChoice {
  model: TankClassId;
  skin: SkinId;
  ammo: AmmoId;
  world: MapId;
  roundSkin: RoundSkinId;
}

const keysOf = <Key extends string>(table: Readonly<Record<Key, unknown>>): Key[] => Object.keys(table) as Key[];

/** The menu's loadout screen. Applying a choice starts a new page with it. */
export class Garage {
  private readonly dialog = pageElement('garage-dialog');
  private readonly startAmmo = pageElement('garage-ammo');
  private readonly shownAmmo = pageElement('round-preview-ammo');
  private readonly choice: GarageChoice;
  private subject: 'tank' | 'round' = 'tank';
  private previewAmmo: AmmoId;

  constructor(
    private readonly shell: PageShell,
    private readonly navigation: MapNavigation,
    private readonly preview: GaragePreview,
  ) {
    const { model, skin, ammo, world, roundSkin } = shell.config;
    this.choice = { model, skin, ammo, world, roundSkin };
    this.previewAmmo = ammo;
    this.addModelButtons();
    this.addSkinButtons();
    this.addRoundSkinButtons();
    this.bindControls();
    this.refresh();
  }

  /** Takes over what the player changed during a run. */
  followGame({ loadout, ammo }: Pick<GameState, 'loadout' | 'ammo'>): void {
    Object.assign(this.choice, loadout);
    // The selected round is always one of the cycle, never a charge that only others spawn.
    this.chooseAmmo(ammo.id);
    this.refreshIfOpen();
  }

  refresh(): void {
    const { choice, subject, previewAmmo } = this;
    const round = subject === 'round' ? previewAmmo : choice.ammo;
    const texts = garageTexts(choice, round, previewAmmo);
    pageElement('garage-spec').textContent = texts.specification;
    pageElement('garage-habit').textContent = texts.habit;
    pageElement('round-note').textContent = texts.roundNote;
    if (this.dialog.open) {
      if (subject === 'tank') this.preview.showTank(choice.model, choice.skin);
      else this.preview.showRound(previewAmmo, choice.roundSkin);
    }
    pageElement('preview-tank').setAttribute('aria-pressed', String(subject === 'tank'));
    pageElement('preview-round').setAttribute('aria-pressed', String(subject === 'round'));
    this.markChosen('round-skins', 'roundSkin', choice.roundSkin);
    this.markChosen('garage-models', 'model', choice.model);
    this.markChosen('garage-skins', 'skin', choice.skin);
  }

  refreshIfOpen(): void {
    if (this.dialog.open) this.refresh();
  }

  private markChosen(list: 'round-skins' | 'garage-models' | 'garage-skins', mark: string, id: string): void {
    for (const button of pageElement(list).querySelectorAll('button')) markPressed(button, button.dataset[mark] === id);
  }

  private chooseAmmo(ammo: AmmoId): void {
    this.choice.ammo = ammo;
    this.previewAmmo = ammo;
    this.startAmmo.value = ammo;
    this.shownAmmo.value = ammo;
  }

  private addModelButtons(): void {
    for (const id of keysOf(TankClassTable)) {
      const { name, role, hp, speed, damage, note } = TankClassTable[id];
      const figures = `${role} · ${hp} корпус · ${speed} м/с · удар ×${damage}`;
      const title = document.createElement('b');
      title.textContent = name;
      const details = document.createElement('small');
      details.textContent = figures;
      const button = this.addButton('garage-models', `${name} · ${figures}`, note, () => {
        this.choice.model = id;
      });
      button.id = `garage-model-${id}`;
      button.dataset.model = id;
      button.append(title, details);
    }
  }

  private addSkinButtons(): void {
    const sections: Partial<Record<SkinId, string>> = {
      army: 'ПЛИТЫ / СЕМЬ ОКРАСОВ',
      zebra: `ЗВЕРИНЕЦ / ${keysOf(PatternTable).length} ПОВАДОК`,
    };
    for (const id of keysOf(SkinTable)) {
      const section = sections[id];
      if (section) {
        const heading = document.createElement('p');
        heading.className = 'skin-section';
        heading.textContent = section;
        pageElement('garage-skins').append(heading);
      }
      const { name, note } = SkinTable[id];
      const button = this.addButton('garage-skins', name, note || name, () => {
        this.choice.skin = id;
      });
      button.dataset.skin = id;
      button.append(this.preview.swatch(id), name);
    }
  }

  private addRoundSkinButtons(): void {
    for (const id of keysOf(RoundSkinTable)) {
      const { name, base, accent } = RoundSkinTable[id];
      const button = this.addButton('round-skins', name, '', () => {
        this.choice.roundSkin = id;
        this.subject = 'round';
      });
      button.dataset.roundSkin = id;
      button.style.setProperty('--round-base', base);
      button.style.setProperty('--round-accent', accent);
      button.textContent = name;
    }
  }

  private addButton(
    list: 'garage-models' | 'garage-skins' | 'round-skins',
    label: string,
    hint: string,
    choose: () => void,
  ): HTMLButtonElement {
    const button = document.createElement('button');
    button.type = 'button';
    button.setAttribute('aria-label', label);
    if (hint) button.title = hint;
    button.addEventListener('click', () => {
      choose();
      this.refresh();
    });
    pageElement(list).append(button);
    return button;
  }

  private bindControls(): void {
    const show = (subject: 'tank' | 'round'): void => {
      this.subject = subject;
      this.refresh();
    };
    const option = (id: AmmoId): HTMLOptionElement => new Option(roundSpec(id).name, id);
    this.startAmmo.append(...ammoCycle.map(option));
    this.shownAmmo.append(...keysOf(RoundShapeTable).map(option));
    this.chooseAmmo(this.choice.ammo);
    pageElement('preview-tank').addEventListener('click', () => show('tank'));
    pageElement('preview-round').addEventListener('click', () => show('round'));
    this.shownAmmo.addEventListener('change', () => {
      this.previewAmmo = this.shownAmmo.value as AmmoId;
      show('round');
    });
    this.startAmmo.addEventListener('change', () => {
      this.chooseAmmo(this.startAmmo.value as AmmoId);
      show('round');
    });
    const world = pageElement('garage-world');
    world.value = this.choice.world;
    world.addEventListener('change', () => {
      this.choice.world = world.value as MapId;
    });
    // After Back the browser fills the selectors in by itself, and tells nobody.
    window.addEventListener('pageshow', () => {
      this.startAmmo.value = this.choice.ammo;
      this.shownAmmo.value = this.previewAmmo;
      world.value = this.choice.world;
    });
    pageElement('garage-apply').addEventListener('click', () => this.apply());
  }

  private apply(): void {
    const next = this.navigation.worldAddress(this.choice.world);
    for (const field of ['model', 'skin', 'ammo', 'world', 'roundSkin'] as const) {
      this.shell.store.setItem(`tank_${field}`, this.choice[field]);
      next.searchParams.set(field, this.choice[field]);
    }
    next.searchParams.set('seed', String(this.navigation.currentSeed()));
    this.shell.navigate(next);
  }
}
