/** Decrypts old documents; Node.js doesn't offer this cipher. */
export function rc4(key: Buffer, data: Buffer): Buffer {
  const state = new Uint8Array(256);
  for (let i = 0; i < 256; i++) state[i] = i;
  for (let i = 0, j = 0; i < 256; i++) {
    const value = state[i] ?? 0;
    // A key shorter than 256 bytes is repeated.
    j = (j + value + (key[i % key.length] ?? 0)) & 255;
    state[i] = state[j] ?? 0;
    state[j] = value;
  }
  const out = Buffer.allocUnsafe(data.length);
  for (let at = 0, i = 0, j = 0; at < data.length; at++) {
    i = (i + 1) & 255;
    const a = state[i] ?? 0;
    j = (j + a) & 255;
    const b = state[j] ?? 0;
    state[i] = b;
    state[j] = a;
    // The data is only XORed with a stream that depends on the key, so the same call encrypts and
    // decrypts. It must start anew for each call.
    out[at] = (data[at] ?? 0) ^ (state[(a + b) & 255] ?? 0);
  }
  return out;
}
