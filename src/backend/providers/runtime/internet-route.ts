import { createSocket } from 'node:dgram';

/** Addresses that nobody has: only the way to them counts, and nothing is sent. */
const ELSEWHERE = { udp4: '192.0.2.1', udp6: '2001:db8::1' } as const;

const hasRoute = (family: keyof typeof ELSEWHERE): Promise<boolean> =>
  new Promise((resolve) => {
    const socket = createSocket(family);
    const end = (failure?: unknown) => {
      socket.close();
      resolve(failure === undefined);
    };
    socket.once('error', end);
    socket.connect(9, ELSEWHERE[family], end);
  });

/** Whether this computer is in any network that leads to others. */
export const hasInternetRoute = async (): Promise<boolean> =>
  (await Promise.all([hasRoute('udp4'), hasRoute('udp6')])).includes(true);
