import type { Engine } from '../engine/Engine';
import { SharedObject } from '../engine/expoGlobal';
import type { Disk } from './Disk';
import { permission, type Permissions } from './permissions';
import { jpeg } from './pictures';

const SIZE = { width: 3000, height: 4000 };

/** Simulates the camera's preview inside the app. */
export function camera(engine: Engine, disk: Disk, permissions: Permissions) {
  const state = { /** Whether the camera fails to start and to take pictures. */ isBroken: false };
  const { get, request, demand } = permission(engine, permissions, 'camera');

  async function takePicture() {
    demand();
    if (state.isBroken) throw new Error('Failed to capture image');
    return { ...SIZE, format: 'jpg', uri: disk.cache('Camera', '.jpg', jpeg(SIZE)) };
  }

  engine.expoModule(
    'ExpoCamera',
    {
      getCameraPermissionsAsync: get,
      requestCameraPermissionsAsync: request,
      Picture: SharedObject,
      ViewPrototypes: { ExpoCamera: { takePicture } },
    },
    ['facing', 'flashMode', 'enableTorch', 'zoom', 'onCameraReady', 'onMountError'],
  );
  engine.views.counterparts.set('ViewManagerAdapter_ExpoCamera', {
    shown(view, before) {
      if (before && before.props.facing === view.props.facing) return;
      if (state.isBroken) engine.views.send(view, 'topMountError', { message: 'Camera is in use' });
      else engine.views.send(view, 'topCameraReady');
    },
  });
  return state;
}
