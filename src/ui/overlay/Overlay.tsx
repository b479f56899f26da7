import { NavigationContext, NavigationRouteContext } from 'expo-router/react-navigation';
import { type ReactNode, use, useEffect, useId, useLayoutEffect } from 'react';

import { useScreenFocus } from '../basics/useScreenFocus';
import { overlayLayers, type OverlayMotion } from './OverlayLayer';

type OverlayProps = {
  children: ReactNode;
  /** Runs on the back button, if this is the topmost overlay. */
  onBack: () => void;
  layer?: keyof typeof overlayLayers;
  motion?: OverlayMotion;
};

const STANDARD_MOTION: OverlayMotion = { open: 180, close: 150 };

/**
 * Draws its children above all screens while mounted, and hides them while another screen covers theirs. The
 * children can use the screen's navigation and route; any other context has to be provided inside the overlay.
 */
export function Overlay({ children, onBack, layer = 'sheet', motion = STANDARD_MOTION }: OverlayProps) {
  const id = useId();
  const navigation = use(NavigationContext);
  const route = use(NavigationRouteContext);
  const hidden = !useScreenFocus();
  const overlays = overlayLayers[layer];

  useLayoutEffect(() => {
    const content = (
      <NavigationContext value={navigation}>
        <NavigationRouteContext value={route}>{children}</NavigationRouteContext>
      </NavigationContext>
    );
    overlays.put({ id, content, onBack, motion, hidden });
  }, [overlays, id, children, onBack, motion, hidden, navigation, route]);

  useEffect(() => () => overlays.leave(id), [overlays, id]);

  return null;
}
