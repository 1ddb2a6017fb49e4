/** What stands, drives and flies on the flat map, and so on the globe. */
type MapKind =
  | 'airdefense'
  | 'airport'
  | 'airship'
  | 'big-radar'
  | 'bomber'
  | 'boulder'
  | 'bunker'
  | 'cable-station'
  | 'celltower'
  | 'chain-tree'
  | 'checkpoint'
  | 'chicken'
  | 'coop'
  | 'coupler'
  | 'cruiser'
  | 'dock'
  | 'domino-fence'
  | 'enemy'
  | 'fence'
  | 'fuel'
  | 'fumarole'
  | 'generator'
  | 'gondola'
  | 'hangar'
  | 'helicopter'
  | 'house'
  | 'ice-floes'
  | 'ice-pier'
  | 'iceberg'
  | 'icebreaker'
  | 'launcher'
  | 'launchfuel'
  | 'launchpad'
  | 'launchtower'
  | 'log-rack'
  | 'miniport'
  | 'nature-prop'
  | 'pear-gantry'
  | 'pipes'
  | 'plane'
  | 'pocketfuel'
  | 'pocketgenerator'
  | 'pocketrocket'
  | 'radar'
  | 'rocket'
  | 'rockfall'
  | 'runway'
  | 'silo'
  | 'silo-hatch'
  | 'source-fence'
  | 'structure'
  | 'submarine'
  | 'supply'
  | 'torpedo'
  | 'traffic'
  | 'train'
  | 'tree'
  | 'ufo'
  | 'watchtower'
  | 'water-tower'
  | 'yard-barrel'
  | 'yard-beam'
  | 'yard-cargo'
  | 'yard-stack'
  | 'yard-support';

/** The flat cell world's targets. */
type CellWorldKind = 'cell-membrane' | 'driller' | 'enemy-dna' | 'guard' | 'macrophage';

/** The cell planet's. */
type CellPlanetKind = 'acid-vesicle';

/** The underworld's rock, works and machines. */
type UnderworldKind =
  | 'cave-floor'
  | 'foundry-fuel'
  | 'foundry-hall'
  | 'foundry-pump'
  | 'foundry-stock'
  | 'hell-furnace'
  | 'underworld-gantry'
  | 'underworld-machine';

/** The cavern's sheets of rock, and the mine in it. */
type CaveMineKind =
  | 'cave-bridge'
  | 'cave-ceiling'
  | 'cave-ceiling-crystal'
  | 'cave-crystal'
  | 'cave-deck'
  | 'cave-drill'
  | 'cave-excavator'
  | 'cave-flora'
  | 'cave-marker'
  | 'cave-plug'
  | 'cave-route-stock'
  | 'cave-service'
  | 'cave-timber-frame'
  | 'cave-wall'
  | 'cave-worklight'
  | 'cave-wreck';

/** What lives and grows in the caves. */
type CaveLifeKind = 'bat' | 'brute' | 'spider';

/** The volcano and what climbs out of it. */
type ApocalypseKind = 'satan';

/** Every kind of thing that a round can meet. */
export type EntityKind =
  MapKind | CellWorldKind | CellPlanetKind | UnderworldKind | CaveMineKind | CaveLifeKind | ApocalypseKind;
