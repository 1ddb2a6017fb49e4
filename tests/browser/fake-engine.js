// Stands in for the engine's script: a game that remembers what the page asked of it.
const send = (name, detail) =>
  window.dispatchEvent(detail === undefined ? new Event(name) : new CustomEvent(name, { detail }));
const byId = (id) => document.getElementById(id);
const calls = [];
const state = {
  seed: 1234567890,
  started: false,
  paused: true,
  ended: false,
  hp: 100,
  reload: 0,
  heavy: 0,
  power: 0.75,
  ammo: { id: 'ap', short: 'ББ' },
  loadout: { model: 'worker', skin: 'army', roundSkin: 'factory' },
  crawl: { requested: false, cooldown: 0, remaining: 5 },
  laser: { phase: 'idle', chargeProgress: 0, cooldown: 0, held: false },
  tracks: { damaged: false, left: 1, right: 1, progress: 0 },
  replay: { available: false, active: false },
  operation: { next: 'freight' },
  physics: { up: 1 },
  soil: { stalled: 0, mud: 0, depth: 0, name: 'СУША', water: 0, flood: 0 },
  winchCooldown: 0,
  worldSize: 1000,
  worldDepth: 1300,
};
const record =
  (name, action = () => {}) =>
  (...values) => {
    calls.push([name, ...values]);
    return action(...values);
  };
const showMenu = (shown) => {
  byId('ov').classList.toggle('hide', !shown);
  byId('hud').classList.toggle('on', !shown);
};
export function startEngine() {
  window.KorvantGame = {
    state: () => structuredClone(state),
    touchMode: matchMedia('(pointer: coarse)').matches,
    pause: record('pause', () => {
      if (!state.started || state.ended) return;
      state.paused = true;
      showMenu(true);
      byId('ovmsg').textContent = 'ПАУЗА';
      byId('startBtn').textContent = 'ПРОДОЛЖИТЬ';
      send('korvant:pause');
    }),
    resume: record('resume', () => {
      Object.assign(state, { started: true, paused: false });
      showMenu(false);
      send('korvant:resume');
    }),
    power: (value) => {
      if (value !== undefined) {
        calls.push(['power', value]);
        state.power = Math.min(1, Math.max(0.25, Math.round(value * 1000) / 1000));
        send('korvant:power', state.power);
      }
      return state.power;
    },
    crawl: (on) => {
      if (on !== undefined) {
        calls.push(['crawl', on]);
        state.crawl.requested = on;
      }
      return state.crawl.requested;
    },
    fire: record('fire', (heavy) => {
      state[heavy ? 'heavy' : 'reload'] = 1;
    }),
    recover: record('recover'),
    repair: record('repair'),
    replay: record('replay'),
    winch: record('winch'),
    cycleAmmo: record('cycleAmmo'),
    cycleSkin: record('cycleSkin'),
    cycleRoundSkin: record('cycleRoundSkin'),
    closeReplay: record('closeReplay'),
    move: record('move'),
    aim: record('aim'),
    zoom: record('zoom'),
    key: record('key'),
    laser: record('laser'),
    cancelLaser: record('cancelLaser'),
    camera: record('camera'),
    follow: record('follow', () => true),
    diagnostics: () => ({ version: byId('build-mark').textContent, entries: [] }),
  };
  window.fakeGame = { calls, state, send };
  byId('startBtn').addEventListener('click', () => window.KorvantGame.resume());
  window.__ready = true;
  send('korvant:ready');
}
