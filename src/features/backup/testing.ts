import { strToU8, zipSync } from 'fflate';

import { setAppMode } from '@/core/session/connectionMode';
import { resetMemoryCaches } from '@/core/storage/memoryCaches';
import { cacheFolder, documentFolder, writeBytes, writeText } from '@/platform/fileSystem';
import { storedEntries } from '@/platform/keyValue/index.node';
import { newPhone } from '@/platform/node/newPhone';
import { forgetSqliteFiles } from '@/platform/sqlite/index.node';
import { addLocalVisit, saveLocalCustomers } from '@/records/customers';
import { saveFuelDrivers, saveFuelRecords } from '@/records/driving';
import { saveCustomerBills, saveCustomerContracts } from '@/records/files/customerFiles';
import { addLocalOutcallCustomer, saveCachedFollowup, saveLocalAppointments } from '@/records/leads';
import { savePhotoRecords } from '@/records/photos';
import { saveReminders } from '@/records/reminders';

export const TIME = '2026-03-01T08:00:00.000Z';

export async function takeNewPhone(): Promise<void> {
  storedEntries.clear();
  forgetSqliteFiles();
  newPhone();
  resetMemoryCaches();
  await setAppMode('offline');
}

/** Writes a file whose content is its name. */
export async function fileOf(name: string): Promise<string> {
  const uri = `${documentFolder}photos/${name}`;
  await writeText(uri, name);
  return uri;
}

export const reminder = (id: string, fields = {}) => ({
  id,
  reminder_time: '2099-01-01 10:00',
  appointment_date: '2099-01-01',
  appointment_time: '10:00',
  content: '回访',
  status: 'pending',
  effective_status: 'active',
  calendar_sync_status: 'not_synced',
  created_at: TIME,
  ...fields,
});

/** Fills an offline phone with a record of each kind, and with the files that they name. */
export async function fillPhone(): Promise<void> {
  await setAppMode('offline');
  const [sign, site] = [await fileOf('sign.jpg'), await fileOf('site.jpg')];
  await saveLocalCustomers([
    {
      id: 'c1',
      shop_sign_name: '昆仑饭店',
      phone: '13800138000',
      shop_sign_image: sign,
      site_photos: [sign, '', { uri: site, name: '门口' } as never],
      createdAt: TIME,
    },
  ]);
  const images = [`data:image/jpeg;base64,${btoa('visit')}`];
  await addLocalVisit('c1', { id: 'v1', visitType: '实地拜访', content: '谈电价', images, latitude: 39.4 });
  const attachment = async (name: string, file_type: string) => [
    {
      id: name,
      customer_id: 'c1',
      file_name: name,
      file_uri: await fileOf(name),
      file_type,
      file_size: 1,
      created_at: TIME,
    },
  ];
  await saveCustomerBills('c1', await attachment('bill.png', 'image'));
  await saveCustomerContracts('c1', await attachment('contract.pdf', 'pdf'));
  await savePhotoRecords([
    {
      id: 'p1',
      photoUri: site,
      timestamp: TIME,
      createdAt: TIME,
      latitude: 39,
      longitude: 76,
      address: '喀什',
    },
  ]);
  await addLocalOutcallCustomer({ id: 'l1', name: '天山纺织', phone: '13900139000' });
  await saveCachedFollowup({ id: 'f1', customer_id: 'l1', content: '已报价' });
  await saveLocalAppointments([
    { id: 'a1', customerId: 'l1', appointmentDate: '2099-01-02', created_at: TIME } as never,
  ]);
  await saveReminders([reminder('r1', { calendar_event_id: '42', calendar_sync_status: 'synced' })]);
  await saveFuelDrivers([{ id: 'd1', name: '艾力' }]);
  await saveFuelRecords([
    {
      id: 't1',
      record_date: '2026-03-01',
      driver_id: 'd1',
      vehicle_type: 'fuel',
      mileage: 80,
      photo_uri: await fileOf('odometer.jpg'),
      toll_photos: [await fileOf('toll.jpg')],
    },
  ]);
}

/** Writes a file where the document picker leaves a picked one. */
export async function pickedFile(content: Uint8Array | string): Promise<string> {
  const uri = `${cacheFolder}picked`;
  await writeBytes(uri, typeof content === 'string' ? strToU8(content) : content);
  return uri;
}

/** Creates an archive with these entries: texts as they are, anything else as JSON. */
export const archiveOf = (entries: Record<string, unknown>): Uint8Array =>
  zipSync(
    Object.fromEntries(
      Object.entries(entries).map(([name, value]) => [
        name,
        strToU8(typeof value === 'string' ? value : JSON.stringify(value)),
      ]),
    ),
    { level: 0 },
  );
