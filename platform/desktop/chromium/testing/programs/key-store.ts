// Encrypts the first argument, or decrypts the second if there is one, with the key in this session's key store.
import { openKeyRing } from '../../system/key-ring';
import { KeyStoreCipher, systemKeyPlace } from '../../system/key-store';
import { SessionBus } from '../../system/session-bus';

const bus = new SessionBus();
await bus.connect();
const cipher = new KeyStoreCipher(async (mayAsk) =>
  (await openKeyRing(bus, mayAsk)) ? systemKeyPlace('Key store test') : null,
);
const [text = '', sealed] = process.argv.slice(2);
if (!(await cipher.open())) console.log(`closed: ${cipher.problem}`);
else if (sealed) console.log(cipher.decrypt(Buffer.from(sealed, 'base64')));
else console.log(Buffer.from(cipher.encrypt(text)).toString('base64'));
bus.disconnect();
