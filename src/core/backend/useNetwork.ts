import { useEffect, useState } from 'react';

import { type Connection, ONLINE, watchConnection } from './connection';

/** Returns the connection state. `justCameOnline` is true for three seconds after the connection is back. */
export function useNetwork(): Connection {
  const [connection, setConnection] = useState(ONLINE);
  useEffect(() => watchConnection(setConnection), []);
  return connection;
}
