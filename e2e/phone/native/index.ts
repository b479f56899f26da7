import type { Engine } from '../engine/Engine';
import { alerts } from './alerts';
import { animations } from './animations';
import { calendar } from './calendar';
import { camera } from './camera';
import { device } from './device';
import { fileSystem } from './fileSystem';
import { gallery } from './gallery';
import { links } from './links';
import { location } from './location';
import { network } from './network';
import { notifications } from './notifications';
import { allGranted } from './permissions';
import { pickers } from './pickers';
import { pictures } from './pictures';
import { reactNative } from './reactNative';
import { secrets } from './secrets';
import { sharing } from './sharing';
import { entries, sqlite } from './sqlite';
import { system } from './system';
import { uploads } from './uploads';
import { webView } from './webView';

/** Registers all simulated native modules, and returns the objects with which tests control and check them. */
export function nativeSide(engine: Engine) {
  const permissions = allGranted();
  const connection = network(engine);
  const disk = fileSystem(engine, connection);
  const database = sqlite(engine);
  reactNative(engine);
  animations(engine);
  device(engine);
  uploads(engine, connection, disk);
  return {
    permissions,
    network: connection,
    disk,
    database,
    entries: entries(database),
    secrets: secrets(engine),
    system: system(engine),
    alerts: alerts(engine),
    links: links(engine),
    location: location(engine, permissions),
    pickers: pickers(engine, disk),
    pictures: pictures(engine, disk),
    camera: camera(engine, disk, permissions),
    gallery: gallery(engine, disk, permissions),
    shared: sharing(engine, disk),
    calendar: calendar(engine, permissions),
    notifications: notifications(engine, permissions),
    webView: webView(engine),
  };
}

export type NativeSide = ReturnType<typeof nativeSide>;
