import type { IncomingMessage } from 'node:http';

import busboy from 'busboy';

import { camelKeys, type Fields } from '../base/values';
import { type FileKind, kindOf } from '../files/files';
import { badInput, Refusal } from './refusal';

const MB = 1024 * 1024;
const FILE_LIMIT = 20 * MB;
const ZIP_LIMIT = 200 * MB;
const FORM_LIMIT = 220 * MB;

export interface ReceiveOptions {
  /** Accepted file types, detected by the content. */
  accept: readonly FileKind[];
}

export interface ReceivedFile {
  /** Name of the form field. */
  field: string;
  /** The sender's name for the file: to be shown, never used as a path. */
  name: string;
  kind: FileKind;
  bytes: Buffer;
}

export interface Received {
  fields: Fields;
  files: ReceivedFile[];
}

const tooLarge = (limit: number) => new Refusal(413, `文件不能超过 ${limit / MB} MB`);

/** Reads a multipart body. If one file is rejected, all are, so that an upload is never stored partially. */
export function receiveForm(request: IncomingMessage, { accept }: ReceiveOptions): Promise<Received> {
  return new Promise((resolve, reject) => {
    const fields: Fields = {};
    const files: ReceivedFile[] = [];
    let refusal: Refusal | null = null;
    const unreadable = () => reject(badInput('上传内容无法读取'));

    let form: busboy.Busboy;
    try {
      const fileSize = accept.includes('zip') ? ZIP_LIMIT : FILE_LIMIT;
      form = busboy({ headers: request.headers, defParamCharset: 'utf8', limits: { fileSize } });
    } catch {
      unreadable();
      return;
    }
    let size = 0;
    request.on('data', (chunk: Buffer) => {
      size += chunk.length;
      if (size > FORM_LIMIT) refusal ??= new Refusal(413, `上传内容不能超过 ${FORM_LIMIT / MB} MB`);
    });
    form.on('field', (name, value) => void (refusal ?? (fields[name] = value)));
    form.on('file', (field, stream, { filename }) => {
      const chunks: Buffer[] = [];
      stream.on('data', (chunk: Buffer) => void (refusal ?? chunks.push(chunk)));
      stream.on('error', unreadable);
      stream.on('close', () => {
        const bytes = Buffer.concat(chunks);
        const kind = kindOf(bytes);
        const limit = kind === 'zip' ? ZIP_LIMIT : FILE_LIMIT;
        if (refusal) return;
        if (stream.truncated || bytes.length > limit) refusal = tooLarge(limit);
        else if (!kind || !accept.includes(kind)) refusal = new Refusal(415, '不支持的文件类型');
        else files.push({ field, name: filename ?? '', kind, bytes });
      });
    });
    form.on('error', unreadable);
    request.on('close', () => void (request.complete || unreadable()));
    form.on('close', () => (refusal ? reject(refusal) : resolve({ fields: camelKeys(fields), files })));
    request.pipe(form);
  });
}
