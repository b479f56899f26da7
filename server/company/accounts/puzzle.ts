import { randomInt } from 'node:crypto';

import { type Pixel, png } from '../../shared/png';

export const PUZZLE_WIDTH = 320;
export const PIECE_SIZE = 48;
const HEIGHT = 160;
const MARGIN = 8;
/** The gap keeps clear of the left side, where the piece starts. */
const FIRST_GAP = 2 * PIECE_SIZE;

interface Puzzle {
  /** Horizontal position of the gap. */
  gap: number;
  pieceY: number;
  background: string;
  piece: string;
}

const BODY = PIECE_SIZE - 8;
const KNOB = 7;

/** Returns whether a point belongs to the piece: a square with a knob at the top and one at the right. */
function inPiece(x: number, y: number): boolean {
  const knob = (cx: number, cy: number) => (x - cx) ** 2 + (y - cy) ** 2 <= KNOB ** 2;
  const top = PIECE_SIZE - BODY;
  return (
    (x >= 0 && x < BODY && y >= top && y < PIECE_SIZE) || knob(BODY / 2, top) || knob(BODY, top + BODY / 2)
  );
}

const onEdge = (x: number, y: number) =>
  inPiece(x, y) && !(inPiece(x - 1, y) && inPiece(x + 1, y) && inPiece(x, y - 1) && inPiece(x, y + 1));

/** Returns a random landscape of hills under an evening sky. */
function landscape(): (x: number, y: number) => Pixel {
  const hue = randomInt(0, 60);
  const hills = [0, 1, 2].map((i) => ({
    height: HEIGHT * (0.4 + 0.2 * i),
    wave: randomInt(18, 40),
    length: randomInt(30, 70),
    shift: randomInt(0, 360),
  }));
  return (x, y) => {
    const above = hills.filter(
      ({ height, wave, length, shift }) => y > height + wave * Math.sin((x + shift) / length),
    );
    const depth = above.length;
    if (!depth) return [235 - hue, 170 + Math.round(y / 3), 140 + hue + Math.round(y / 4), 255];
    return [140 - 30 * depth + hue / 2, 175 - 30 * depth, 120 - 20 * depth + hue, 255];
  };
}

const shaded = ([red, green, blue]: Pixel, light: number): Pixel => [
  red * light,
  green * light,
  blue * light,
  255,
];
const WHITE: Pixel = [255, 255, 255, 255];
const NOTHING: Pixel = [0, 0, 0, 0];

const dataUrl = (picture: Buffer) => `data:image/png;base64,${picture.toString('base64')}`;

/** Creates a picture with a gap, and the piece that fits into it. */
export function makePuzzle(): Puzzle {
  const gap = randomInt(FIRST_GAP, PUZZLE_WIDTH - PIECE_SIZE - MARGIN);
  const pieceY = randomInt(MARGIN, HEIGHT - PIECE_SIZE - MARGIN);
  const scene = landscape();
  const background = png(PUZZLE_WIDTH, HEIGHT, (x, y) => {
    if (onEdge(x - gap, y - pieceY)) return WHITE;
    return inPiece(x - gap, y - pieceY) ? shaded(scene(x, y), 0.45) : scene(x, y);
  });
  const piece = png(PIECE_SIZE, PIECE_SIZE, (x, y) => {
    if (onEdge(x, y)) return WHITE;
    return inPiece(x, y) ? scene(x + gap, y + pieceY) : NOTHING;
  });
  return { gap, pieceY, background: dataUrl(background), piece: dataUrl(piece) };
}
