/*
 * Builds an X.509 certificate byte by byte, by nesting DER elements, and signs it with a fresh
 * P-256 key. The signature covers exactly the body's bytes, so the same buffer is signed and then
 * embedded before the whole is wrapped as PEM.
 */
import { createPublicKey, generateKeyPairSync, type KeyObject, sign } from "node:crypto";

/** A self-signed certificate for `localhost`, made anew for each run: no key is kept anywhere. It holds around a day. */
export function makeCertificate(holdsIn = 0): { key: string; cert: string } {
  const { privateKey } = generateKeyPairSync("ec", { namedCurve: "P-256" });
  const body = certificateBody(privateKey, holdsIn);
  // The leading zero byte says that the bit string has no unused bits.
  const signature = element(0x03, Buffer.from([0]), sign("sha256", body, privateKey));
  const cert = sequence(body, ecdsaWithSha256, signature)
    .toString("base64")
    .replace(/.{1,64}/g, "$&\n");
  return {
    key: privateKey.export({ type: "pkcs8", format: "pem" }).toString(),
    cert: `-----BEGIN CERTIFICATE-----\n${cert}-----END CERTIFICATE-----\n`,
  };
}

function certificateBody(key: KeyObject, holdsIn: number): Buffer {
  const commonName = sequence(element(0x06, Buffer.from("550403", "hex")), element(0x0c, Buffer.from("localhost")));
  const name = sequence(element(0x31, commonName));
  // Offsets are in days: holdsIn 0 spans yesterday to tomorrow, 5 starts four days from now.
  // 2026-01-05T10:00:00.000Z becomes "260105100000Z".
  const time = (offset: number) => {
    const date = new Date(Date.now() + offset * 86_400_000);
    return element(0x17, Buffer.from(`${date.toISOString().replace(/\D/g, "").slice(2, 14)}Z`));
  };
  const alternativeNames = sequence(element(0x82, Buffer.from("localhost")));
  const extension = sequence(element(0x06, Buffer.from("551d11", "hex")), element(0x04, alternativeNames));
  return sequence(
    element(0xa0, element(0x02, Buffer.from([2]))),
    element(0x02, Buffer.from([1])),
    ecdsaWithSha256,
    name,
    sequence(time(holdsIn - 1), time(holdsIn + 1)),
    name,
    createPublicKey(key).export({ type: "spki", format: "der" }),
    element(0xa3, sequence(extension)),
  );
}

/** One element of the DER encoding: its tag, its length, its content. */
function element(tag: number, ...parts: Buffer[]): Buffer {
  const content = Buffer.concat(parts);
  const { length } = content;
  // Lengths below 128 take one byte; 200 becomes 81 c8 and 300 becomes 82 01 2c. Two length bytes
  // reach up to 65535.
  const size = length < 0x80 ? [length] : length < 0x100 ? [0x81, length] : [0x82, length >> 8, length & 0xff];
  return Buffer.concat([Buffer.from([tag, ...size]), content]);
}

function sequence(...parts: Buffer[]): Buffer {
  return element(0x30, ...parts);
}

/**
 * Stands both inside the signed body and beside the signature, where X.509 requires the same
 * algorithm.
 */
const ecdsaWithSha256 = sequence(element(0x06, Buffer.from("2a8648ce3d040302", "hex")));
