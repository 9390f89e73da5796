// Encrypts the first argument, or decrypts the second if there is one, with the key in this session's key store.
import { KeyStoreCipher, systemKeyPlace } from '../../system/key-store';

const cipher = new KeyStoreCipher(() => systemKeyPlace('Key store test'));
const [text = '', sealed] = process.argv.slice(2);
if (!(await cipher.open())) console.log('closed');
else if (sealed) console.log(cipher.decrypt(Buffer.from(sealed, 'base64')));
else console.log(Buffer.from(cipher.encrypt(text)).toString('base64'));
