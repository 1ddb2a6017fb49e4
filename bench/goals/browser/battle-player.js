// Runs in the page before the game: a battle for every world, and a player who has only the page's and the console's means.
{
  const ROUNDS = 11;
  /** Frames between two shots: the slowest gun is loaded again by then. */
  const CADENCE = 100;
  /** From the village, m. */
  const ENEMY_DISTANCE = 70;
  const PLAYER_DISTANCE = 45;
  const LONGEST_BOSS_FIGHT = 900; // s

  const living = (records) => records.filter(({ alive }) => alive !== false);
  const distance = (a, b) => Math.hypot(a[0] - b[0], a[1] - b[1], a[2] - b[2]);
  const press = (code) => {
    for (const type of ['keydown', 'keyup']) dispatchEvent(new KeyboardEvent(type, { code }));
  };

  /** Each sets itself up in a run that has just started, and tells where its enemies are. */
  const BATTLES = {
    village: {
      setUp() {
        const houses = __tank.buildings().map(({ position }) => position);
        const neighbours = (house) => houses.filter((other) => distance(house, other) < 60).length;
        const [x, , z] = houses.reduce((most, house) => (neighbours(house) > neighbours(most) ? house : most));
        for (let enemy = 0; enemy < 9; enemy++) {
          const angle = (enemy * 2 * Math.PI) / 9;
          __tank.spawnEnemy(enemy % 3, x + ENEMY_DISTANCE * Math.sin(angle), z + ENEMY_DISTANCE * Math.cos(angle));
        }
        __tank.relocate(x, z + PLAYER_DISTANCE, Math.PI);
      },
      enemies: () => __tank.enemyState(),
      aimAt: (point) => __tank.aimAt(point),
    },
    globe: {
      /** Until the first wave has come within reach. */
      setUp: () => __tank.globeAdvance(15),
      enemies: () => living(__tank.globeState().content.enemies),
      aimAt: (point) => __tank.globeAimAt(point),
    },
    cell: {
      setUp() {
        __tank.cellRelocate(0, 10);
        __tank.cellAdvance(12);
      },
      enemies: () => living(__tank.worldLayers().cell.enemies.entities),
      aimAt: (point) => __tank.cellAimAt(point),
    },
    planet: {
      setUp: () => __tank.planetAdvance(8),
      enemies() {
        const { enemies, raiders } = __tank.worldLayers().planet;
        return living([...enemies.entities, ...raiders.entities]);
      },
      aimAt: (point) => __tank.planetAimAt(point),
    },
    foundry: {
      async setUp() {
        await __tank.enterUnderworld();
        __tank.lowerRelocate(0, -55);
      },
      enemies: () => living(__tank.worldLayers().lower.creatures),
      aimAt: (point) => __tank.lowerAimAt(point),
    },
    boss: {
      /** Down and up again, then into the first roar. */
      async setUp() {
        await __tank.enterUnderworld();
        __tank.exitUnderworld();
        while (!__tank.apocalypse().phase) await new Promise((later) => setTimeout(later, 50));
        // The apocalypse warms its shaders up with this frame.
        countFrames(1);
        __tank.advanceSim(17);
        __tank.aimAt(__tank.apocalypse().boss.heart);
      },
      /** Shoots until he is dead, and watches what follows. */
      win() {
        const boss = () => __tank.apocalypse().boss;
        KorvantGame.ammo('needle');
        KorvantGame.power(1);
        for (let second = 0; boss().hp > 0; second++) {
          if (second > LONGEST_BOSS_FIGHT) throw new Error(`The boss still has ${boss().hp} points`);
          __tank.aimAt(boss().heart);
          KorvantGame.fire(second % 2 === 0);
          __tank.advanceSim(1);
          countFrames(1);
        }
        skim(30);
      },
      enemies: () => [{ position: __tank.apocalypse().boss.heart }],
      aimAt: (point) => __tank.aimAt(point),
    },
  };

  let battle;
  let frame = 0;

  function aimAtNearest({ enemies, aimAt }) {
    const { position } = KorvantGame.state();
    const places = enemies().map((enemy) => enemy.aimPoint ?? enemy.position);
    const [nearest] = places.sort((a, b) => distance(a, position) - distance(b, position));
    if (nearest) aimAt(nearest);
  }

  /** Before a frame: drives in bends, and fires one round after the other. */
  function steerAndFire() {
    KorvantGame.move(1, frame % 240 < 120 ? 1 : 0);
    if (frame++ % CADENCE > 0) return;
    aimAtNearest(battle);
    KorvantGame.fire();
    KorvantGame.cycleAmmo();
  }

  /** Mostly steps: whatever is seen for a tenth of a second is in a frame. */
  function skim(seconds) {
    for (let tenth = 0; tenth < 10 * seconds; tenth++) {
      __tank.advanceSim(5 / 60);
      countFrames(1);
    }
  }

  function withKey(code, seconds) {
    KorvantGame.key(code, true);
    skim(seconds);
    KorvantGame.key(code, false);
  }

  function watchReplay() {
    if (!KorvantGame.replay()) return;
    countFrames(300);
    KorvantGame.closeReplay();
  }

  window.startBattle = async (name) => {
    battle = BATTLES[name];
    KorvantGame.godMode(true);
    await battle.setUp();
  };

  window.fight = (frames) => {
    for (let played = 0; played < frames; played++) {
      steerAndFire();
      countFrames(1);
    }
  };

  /** The time of each frame, ms. */
  window.timeFight = async (frames) => {
    const times = [];
    while (times.length < frames) {
      steerAndFire();
      times.push(await timeFrame());
    }
    return times;
  };

  /** What a player can bring onto the screen, in an order that ends with his death. */
  window.SIGHTS = {
    'the first frames': () => countFrames(10),
    'all rounds'() {
      for (let round = 0; round <= ROUNDS; round++) {
        aimAtNearest(battle);
        KorvantGame.move(1, round % 2);
        KorvantGame.fire(round === ROUNDS);
        KorvantGame.cycleAmmo();
        skim(3);
      }
      KorvantGame.move(0, 0);
    },
    'the laser'() {
      aimAtNearest(battle);
      withKey('KeyL', 5);
    },
    'cameras and sight'() {
      for (const code of ['KeyC', 'KeyC', 'KeyC', 'KeyT', 'KeyT']) {
        press(code);
        skim(0.5);
      }
      KorvantGame.zoom(true);
      skim(1);
      KorvantGame.zoom(false);
      KorvantGame.fire();
      withKey('KeyV', 2);
    },
    'the atlas'() {
      for (let turn = 0; turn < 2; turn++) {
        press('KeyM');
        skim(1.5);
      }
    },
    'other paint'() {
      for (const code of ['KeyG', 'KeyN', 'KeyG', 'KeyN']) {
        press(code);
        KorvantGame.fire();
        skim(1);
      }
    },
    'a replay': watchReplay,
    'the victory': () => battle.win?.(),
    'his death'() {
      KorvantGame.godMode(false);
      __tank.damagePlayer();
      countFrames(240);
      watchReplay();
    },
  };
}
