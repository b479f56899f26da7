import { colors, hues, MIN_TOUCH_SIZE, shadow, space } from '@/ui/basics/theme';

/** Replaces the button's emoji, which some systems show as an empty box. */
const SATELLITE = encodeURIComponent(
  '<svg xmlns="http://www.w3.org/2000/svg" viewBox="-10 -10 44 44" fill="none" stroke="#000" stroke-width="1.7" stroke-linecap="round"><path transform="rotate(45 12 12)" d="M9.5 6h5v10h-5zM0 8h6.5v6H0zM17.5 8H24v6h-6.5zM6.5 11h3m5 0h3M9 19.5q3 2 6 0M7 22q5 3.5 10 0"/></svg>',
);

/** Styles for what the kit draws. */
export const KIT_STYLE = `
.user { box-sizing: border-box; width: var(--size); height: var(--size); border: 3px solid ${colors.surface};
  border-radius: 50%; background: var(--color); box-shadow: 0 0 8px var(--color); }
.buttons { position: absolute; right: ${space.l}px; bottom: ${space.xl}px; display: grid; gap: ${space.s}px; }
.buttons button { width: ${MIN_TOUCH_SIZE}px; height: ${MIN_TOUCH_SIZE}px; border-radius: 50%; background: ${colors.surface};
  color: ${colors.text}; font-size: 20px; box-shadow: ${shadow.float.boxShadow}; }
.buttons [title='切换卫星图'] { font-size: 0; }
.buttons [title='切换卫星图']::before { content: ''; display: block; height: 100%; background: currentColor;
  -webkit-mask: url("data:image/svg+xml,${SATELLITE}"); }
.buttons .on { background: ${hues.primary.strong}; color: ${colors.onStrong}; }`;

/** Sizes of a name tag in pixels. */
interface NameTagLook {
  height: number;
  minWidth: number;
  maxWidth: number;
  /** Space on each side of the name. */
  padding: number;
  fontSize: number;
  fontWeight: number;
  rim: number;
  /** Opacity of the white rim, from 0 to 1. */
  rimOpacity: number;
  /** Height of the triangle below. */
  pointer: number;
}

/** Returns the styles for name tags, for the `style` of a page. */
export const nameTagStyle = (look: NameTagLook): string => `
.tag { position: relative; display: flex; align-items: center; justify-content: center; box-sizing: border-box;
  height: ${look.height}px; min-width: ${look.minWidth}px; max-width: ${look.maxWidth}px; padding: 0 ${look.padding}px;
  border: ${look.rim}px solid rgba(255, 255, 255, ${look.rimOpacity}); border-radius: ${look.height / 2}px;
  background: var(--color); color: ${colors.onStrong}; font-size: ${look.fontSize}px; font-weight: ${look.fontWeight};
  letter-spacing: -0.4px; white-space: nowrap; }
.tag::after { content: ''; position: absolute; top: calc(100% + ${look.rim - 1}px); left: calc(50% - ${look.pointer}px);
  border: ${look.pointer}px solid transparent; border-top-color: var(--color); border-bottom: 0; }
.tag.selected { border-color: ${colors.surface}; }
.tag.selected::before { content: ''; position: absolute; top: -7px; right: -5px; width: 8px; height: 8px;
  border: 2px solid ${colors.surface}; border-radius: 50%; background: ${hues.warning.bright}; }`;
