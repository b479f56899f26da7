import { randomUUID } from 'node:crypto';

import { type Pixel, png } from '../../shared/png';
import type { Company } from '../base/company';
import { changedFields } from '../base/fields';
import type { FileKind } from '../files/files';
import { savePhoto } from '../photos/records';
import { customerId } from './customers';
import { ago } from './moments';
import { people } from './people';

const [WIDTH, HEIGHT] = [96, 72];
const walls: Pixel[] = [
  [214, 170, 120, 255],
  [196, 148, 110, 255],
  [120, 160, 190, 255],
  [170, 190, 140, 255],
  [200, 120, 100, 255],
  [150, 150, 170, 255],
];

/** Draws a house front under a blue sky. */
const housePicture = (wall: Pixel) =>
  png(WIDTH, HEIGHT, (x, y) => {
    if (y < 20) return [150, 200, 235, 255];
    if (y > 62) return [150, 140, 130, 255];
    const isSign = y > 24 && y < 32 && x > 12 && x < 84;
    const isDoor = y > 42 && x > 40 && x < 56;
    const isWindow = y > 40 && y < 54 && ((x > 12 && x < 30) || (x > 66 && x < 84));
    if (isSign) return [190, 40, 40, 255];
    return isDoor ? [90, 60, 40, 255] : isWindow ? [210, 230, 240, 255] : wall;
  });

/** Returns a PDF of one page with one line of Latin text. */
function pdf(line: string): Buffer {
  const text = `BT /F1 18 Tf 72 760 Td (${line}) Tj ET`;
  const objects = [
    '<< /Type /Catalog /Pages 2 0 R >>',
    '<< /Type /Pages /Kids [3 0 R] /Count 1 >>',
    '<< /Type /Page /Parent 2 0 R /MediaBox [0 0 595 842] /Contents 4 0 R /Resources << /Font << /F1 5 0 R >> >> >>',
    `<< /Length ${text.length} >>\nstream\n${text}\nendstream`,
    '<< /Type /Font /Subtype /Type1 /BaseFont /Helvetica >>',
  ];
  let body = '%PDF-1.4\n';
  const offsets = objects.map((object, i) => {
    const offset = body.length;
    body += `${i + 1} 0 obj\n${object}\nendobj\n`;
    return `${String(offset).padStart(10, '0')} 00000 n \n`;
  });
  const table = `xref\n0 ${objects.length + 1}\n0000000000 65535 f \n${offsets.join('')}`;
  const end = `trailer\n<< /Size ${objects.length + 1} /Root 1 0 R >>\nstartxref\n${body.length}\n%%EOF\n`;
  return Buffer.from(body + table + end, 'latin1');
}

/** Adds photos from 王磊's phone; the first two belong to customers and stand in their records too. */
export function seedPhotos(company: Company): void {
  const { db, time, files } = company;
  walls.forEach((wall, n) => {
    const { url } = files.save(housePicture(wall), 'png');
    const customer = n < 2 ? customerId(n) : null;
    const row =
      customer && db.one<{ name: string }>('SELECT shop_sign AS name FROM customers WHERE id = ?', customer);
    savePhoto(company, `photo_seed_${n + 1}`, people.wangLei, {
      fileUrl: url,
      takenAt: time.iso(ago(time, n, '11:40')),
      latitude: 39.4677 + n / 500,
      longitude: 75.9938 + n / 400,
      address: `新疆维吾尔自治区喀什地区喀什市人民东路${20 + n * 8}号`,
      customerId: customer,
      customerName: row && row.name,
    });
    if (customer) {
      // A customer's page shows only the pictures that have no photo record.
      const another = files.save(housePicture(walls[n + 2]!), 'png');
      db.update('customers', customer, {
        fields: changedFields(db, 'customers', customer, { sitePhotos: [url, another.url] }),
      });
    }
  });
}

/** Adds a bill as a picture and a contract as PDF, both for the second customer. */
export function seedCustomerFiles({ db, time, files }: Company): void {
  const documents: [kind: string, name: string, type: FileKind, bytes: Buffer][] = [
    [
      'bill',
      '电费单.png',
      'png',
      png(WIDTH, HEIGHT, (_, y) => (y % 8 < 2 ? [90, 90, 90, 255] : [250, 250, 245, 255])),
    ],
    ['contract', '购售电合同.pdf', 'pdf', pdf('Electricity supply contract')],
  ];
  for (const [kind, name, type, bytes] of documents) {
    const { url, size } = files.save(bytes, type);
    db.insert('customer_files', {
      id: randomUUID(),
      customer_id: customerId(1),
      kind,
      file_name: name,
      file_url: url,
      file_type: type === 'pdf' ? 'pdf' : 'image',
      file_size: size,
      created_by: people.wangLei,
      created_at: ago(time, 5, '16:20'),
    });
  }
}
