"""A phone that knows the gateway by its fingerprint alone. Reads lines "METHOD address JSON", and prints "status JSON" for each.

"MUETTES n" opens n connections that say nothing, "LENTES n" n that never end what this phone sends, "CURIEUSES n" n that ask for the health and stay, from several addresses; "BRUT text" sends text as it is, and prints the first line of the answer.
"""
import hashlib, http.client, json, socket, ssl, sys

hote, port, empreinte = sys.argv[1], int(sys.argv[2]), sys.argv[3].replace(":", "").lower()
muettes = []


def contexte():
    c = ssl.SSLContext(ssl.PROTOCOL_TLS_CLIENT)
    c.check_hostname = False
    c.verify_mode = ssl.CERT_NONE
    return c


def relier(source="127.0.0.1"):
    prise = contexte().wrap_socket(socket.create_connection((hote, port), 60, (source, 0)))
    if hashlib.sha256(prise.getpeercert(binary_form=True)).hexdigest() != empreinte:
        raise ssl.SSLError("another certificate")
    return prise


class Connexion(http.client.HTTPConnection):
    def connect(self):
        self.sock = relier()


connexion, jetons = Connexion(hote, port), {}
for ligne in sys.stdin:
    methode, reste = ligne.rstrip("\n").split(" ", 1)
    try:
        if methode == "MUETTES":
            muettes += [socket.create_connection((hote, port)) for _ in range(int(reste))]
            print("200 {}", flush=True)
            continue
        if methode == "LENTES":
            entetes = "".join(f"{nom}: {valeur}\r\n" for nom, valeur in jetons.items())
            for _ in range(int(reste)):
                muettes.append(relier())
                muettes[-1].sendall(f"POST /api/v1/ventes HTTP/1.1\r\n{entetes}Content-Length: 100000\r\n\r\n{{".encode())
            print("200 {}", flush=True)
            continue
        if methode == "CURIEUSES":
            for i in range(int(reste)):
                muettes.append(relier(f"127.0.0.{2 + i % 9}"))
                muettes[-1].sendall(b"GET /api/v1/sante HTTP/1.1\r\n\r\n")
                muettes[-1].recv(4096)
            print("200 {}", flush=True)
            continue
        if methode == "BRUT":
            prise = relier()
            prise.sendall(reste.encode().decode("unicode_escape").encode("latin-1"))
            print(prise.recv(4096).decode("latin-1").split("\r\n")[0] or "(fermée)", flush=True)
            continue
        adresse, _, corps = reste.partition(" ")
        entetes = {"Content-Type": "application/json", **jetons}
        connexion.request(methode, adresse, corps.encode() or None, entetes)
        reponse = connexion.getresponse()
        texte = reponse.read().decode()
        lu = json.loads(texte) if texte else {}
        if "jeton_appareil" in lu:
            jetons["X-Vnl-Appareil"] = lu["jeton_appareil"]
        if "jeton_session" in lu:
            jetons["Authorization"] = "Bearer " + lu["jeton_session"]
        print(reponse.status, texte, flush=True)
    except Exception as e:
        connexion.close()
        print("0", repr(e), flush=True)
