/** The list of servers on the about page. */
import { useState } from 'react';
import { ServerListView } from './ServerListView';

export function ServerSettings() {
  const [adding, setAdding] = useState(false);
  return <ServerListView inSheet={false} adding={adding} setAdding={setAdding} />;
}
