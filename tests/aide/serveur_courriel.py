"""A mail server on the loopback, for tests and to see what leaves: serveur_courriel.py FOLDER [aucune|starttls|tls]

It prints its port, then a line of JSON for each message it takes. Its certificate, for "localhost", comes from an authority
of its own, FOLDER/autorite.pem. It refuses the password "faux" and recipients whose address begins with "refus"."""

import base64, email, email.policy, json, socketserver, ssl, subprocess, sys

dossier, securite = sys.argv[1], (sys.argv[2:] or ["aucune"])[0]
if securite != "aucune":
    openssl = lambda *a: subprocess.run(["openssl", *a], cwd=dossier, check=True, capture_output=True)
    cle = ["-newkey", "ec", "-pkeyopt", "ec_paramgen_curve:P-256", "-nodes"]
    openssl("req", "-x509", *cle, "-keyout", "autorite.key", "-out", "autorite.pem", "-subj", "/CN=Autorite", "-days", "9")
    openssl("req", "-x509", *cle, "-keyout", "serveur.key", "-out", "serveur.pem", "-subj", "/CN=localhost", "-days", "9",
            "-CA", "autorite.pem", "-CAkey", "autorite.key", "-addext", "subjectAltName=DNS:localhost",
            "-addext", "basicConstraints=critical,CA:FALSE")
    contexte = ssl.SSLContext(ssl.PROTOCOL_TLS_SERVER)
    contexte.load_cert_chain(f"{dossier}/serveur.pem", f"{dossier}/serveur.key")


class Client(socketserver.BaseRequestHandler):
    def dire(self, texte):
        self.fichier.write(texte.encode() + b"\r\n")
        self.fichier.flush()

    def chiffrer(self):
        self.request = contexte.wrap_socket(self.request, server_side=True)
        self.fichier = self.request.makefile("rwb")
        self.chiffre = True

    def handle(self):
        self.chiffre = False
        self.fichier = self.request.makefile("rwb")
        try:
            if securite == "tls":
                self.chiffrer()
            self.parler()
        except (OSError, ssl.SSLError):
            pass

    def parler(self):
        self.dire("220 essai")
        de, a, identite = "", [], ""
        while ligne := self.fichier.readline().decode().strip():
            mot = ligne.upper()
            if mot.startswith("EHLO"):
                suite = ["essai", "AUTH PLAIN"] + (["STARTTLS"] if securite == "starttls" and not self.chiffre else [])
                for i, texte in enumerate(suite):
                    self.dire(("250 " if i == len(suite) - 1 else "250-") + texte)
            elif mot == "STARTTLS":
                self.dire("220 ok")
                self.chiffrer()
            elif mot.startswith("AUTH PLAIN"):
                if len(ligne.split()) < 3:
                    self.dire("334 ")
                    ligne += " " + self.fichier.readline().decode().strip()
                _, identite, secret = base64.b64decode(ligne.split()[2]).decode().split("\0")
                self.dire("535 identification refusee" if secret == "faux" else "235 ok")
            elif mot.startswith("MAIL FROM"):
                de = ligne[ligne.index("<") + 1:ligne.index(">")]
                self.dire("250 ok")
            elif mot.startswith("RCPT TO"):
                adresse = ligne[ligne.index("<") + 1:ligne.index(">")]
                if adresse.startswith("refus"):
                    self.dire("550 adresse inconnue")
                else:
                    a.append(adresse)
                    self.dire("250 ok")
            elif mot == "DATA":
                self.dire("354 ok")
                brut = b""
                while not brut.endswith(b"\r\n.\r\n"):
                    brut += self.fichier.readline()
                message = email.message_from_bytes(brut[:-3], policy=email.policy.default)
                print(json.dumps({
                    "de": de, "a": a, "identite": identite, "From": message["From"], "To": message["To"],
                    "Subject": message["Subject"], "corps": message.get_body().get_content(),
                    "pieces": [[p.get_filename(), p.get_content_type(), p.get_content().decode("latin-1")[:40]]
                               for p in message.iter_attachments()]}, ensure_ascii=False), flush=True)
                self.dire("250 ok")
            elif mot == "QUIT":
                return self.dire("221 ok")
            else:
                self.dire("250 ok")


class Serveur(socketserver.ThreadingTCPServer):
    allow_reuse_address = daemon_threads = True


with Serveur(("127.0.0.1", 0), Client) as serveur:
    print(serveur.server_address[1], flush=True)
    serveur.serve_forever()
