import { useEffect, useState } from 'react';

import { type Connection, ONLINE, watchConnection } from './connection';

/** The connection for a screen; `justCameOnline` for a moment after it has come back. */
export function useNetwork(): Connection {
  const [connection, setConnection] = useState(ONLINE);
  useEffect(() => watchConnection(setConnection), []);
  return connection;
}
