import { readPieces, type Sink, utf8Encode, withReader, writeAtomically } from './files';
import { JsonAssembler } from './JsonAssembler';

/** Reads and writes JSON objects element by element, so that their whole text is never in memory. */

const INDENT = '  ';

/** Yields the text of `JSON.stringify` in pieces. A value that JSON can't represent becomes null. */
function* piecesOf(object: object, isIndented: boolean): Generator<string> {
  const newLine = (depth: number) => (isIndented ? `\n${INDENT.repeat(depth)}` : '');
  const textOf = (value: unknown, depth: number) =>
    isIndented
      ? (JSON.stringify(value, null, INDENT) ?? 'null').replaceAll('\n', newLine(depth))
      : (JSON.stringify(value) ?? 'null');

  const members = Object.entries(object);
  yield '{';
  for (const [place, [key, value]] of members.entries()) {
    yield `${place > 0 ? ',' : ''}${newLine(1)}${JSON.stringify(key)}:${isIndented ? ' ' : ''}`;
    if (!Array.isArray(value) || value.length === 0) {
      yield textOf(value, 1);
      continue;
    }
    for (let index = 0; index < value.length; index++) {
      yield `${index > 0 ? ',' : '['}${newLine(2)}${textOf(value[index], 2)}`;
    }
    yield `${newLine(1)}]`;
  }
  yield `${members.length > 0 ? newLine(0) : ''}}`;
}

interface Writing {
  isIndented?: boolean;
  /** Adds data that is too large for the object, such as pictures, to the text of each member or element. */
  fill?: (text: string) => Promise<string>;
}

export async function writeJsonTo(put: Sink, object: object, { isIndented = false, fill }: Writing = {}) {
  for (const piece of piecesOf(object, isIndented)) await put(utf8Encode(fill ? await fill(piece) : piece));
}

export const writeJsonChunked = (uri: string, object?: object | null, writing?: Writing): Promise<void> =>
  writeAtomically(uri, (put) => writeJsonTo(put, object ?? {}, writing));

/**
 * Parses the UTF-8 JSON text that `source` passes on; throws a `SyntaxError` if it is invalid. `as` converts
 * each list element as soon as it is read, to save memory.
 */
export async function parseJsonFrom(
  source: (put: Sink) => Promise<void>,
  as?: (element: unknown) => unknown,
): Promise<unknown> {
  // The decoder drops a byte-order mark.
  const decoder = new TextDecoder('utf-8', { fatal: true });
  const assembler = new JsonAssembler(as);
  const decode = (bytes?: Uint8Array) => {
    try {
      return decoder.decode(bytes, { stream: bytes !== undefined });
    } catch {
      throw new SyntaxError('JSON Parse error: not UTF-8 text');
    }
  };
  await source((bytes) => assembler.push(decode(bytes)));
  assembler.push(decode());
  return assembler.end();
}

export const readJsonChunked = (uri: string): Promise<unknown> =>
  withReader(uri, (file) => parseJsonFrom((put) => readPieces(file, put)));
