"""Trains the net that reads requests; `train.mjs` says how to call it.

Each word goes in by its letters and the words around it (a recurrent net that reads both ways). For each label, the net
looks for the words that speak of it. It learns as well which words are the values of which settings.
"""

import json
import math
import os
import random
import sys
import time
from multiprocessing import Process

import numpy as np
import torch
from torch import nn
from torch.nn import functional as F

WIDTH = 128
INNER = 160
BATCH = 64
RATE = 1e-3
WARM_UP = 200
DROPPED = 0.3
# Of the words that it learns from, so many are hidden or mistyped.
HIDDEN, MISTYPED = 0.08, 0.05
# How much it counts beside the labels to which setting a word belongs, and whether it asks for something.
BELONGS, ASKS = 1, 2


class Dropout(nn.Module):
    """Takes parts of one long mask, since drawing new ones costs more than the rest of the net."""

    def __init__(self):
        super().__init__()
        self.mask = (torch.rand(3_000_017) > DROPPED).float() / (1 - DROPPED)

    def forward(self, x):
        if not self.training:
            return x
        start = random.randrange(len(self.mask) - x.numel())
        return x * self.mask[start : start + x.numel()].view(x.shape)


class Net(nn.Module):
    """`net.ts` reads with the same layers, by the same names."""

    def __init__(self, tokens, pieces, labels, settings, **_):
        super().__init__()
        self.lengths = np.array([len(own) for own in tokens])
        self.starts = np.concatenate([[0], np.cumsum(self.lengths)])
        self.pieces_of = np.concatenate(tokens)
        self.drop = Dropout()
        self.pieces = nn.EmbeddingBag(pieces, WIDTH, mode="sum", sparse=True)
        nn.init.normal_(self.pieces.weight, 0, 0.3)
        self.word_norm = nn.LayerNorm(WIDTH)
        self.around = nn.GRU(WIDTH, WIDTH, bidirectional=True, batch_first=True)
        self.norm = nn.LayerNorm(3 * WIDTH)
        self.looks = nn.Linear(3 * WIDTH, labels)
        self.seen = nn.Linear(3 * WIDTH, INNER)
        self.says = nn.Linear(INNER, labels)
        self.signs = nn.Linear(3 * WIDTH, INNER)
        self.shows = nn.Linear(INNER, labels)
        self.uses = nn.Linear(3 * WIDTH, INNER)
        self.belongs = nn.Linear(INNER, settings)
        self.asks = nn.Linear(INNER, 1)
        for layer in (self.says, self.shows):
            nn.init.normal_(layer.weight, 0, 0.03)
        nn.init.constant_(self.says.bias, -4)

    def embed(self, texts):
        """The pieces of each different token are added up only once."""
        tokens, places = np.unique(texts, return_inverse=True)
        lengths = self.lengths[tokens]
        own = np.concatenate([self.pieces_of[self.starts[t] : self.starts[t + 1]] for t in tokens])
        starts = np.concatenate([[0], np.cumsum(lengths)[:-1]])
        sums = self.pieces(torch.from_numpy(own), torch.from_numpy(starts))
        words = self.word_norm(sums / torch.from_numpy(np.sqrt(lengths, dtype=np.float32))[:, None])
        return words[torch.from_numpy(places.reshape(texts.shape))]

    def forward(self, texts, lengths):
        words = self.drop(self.embed(texts))
        packed = nn.utils.rnn.pack_padded_sequence(words, lengths, batch_first=True, enforce_sorted=False)
        around, _ = nn.utils.rnn.pad_packed_sequence(self.around(packed)[0], batch_first=True)
        x = self.drop(self.norm(torch.cat([around, words], -1)))
        is_empty = (torch.arange(texts.shape[1]) >= lengths[:, None])[..., None]
        looks = self.looks(x).masked_fill(is_empty, -1e4).softmax(1)
        said = (looks * self.says(self.drop(F.relu(self.seen(x))))).sum(1)
        signs = self.signs(x).masked_fill(is_empty, -1e4).amax(1)
        uses = self.drop(F.relu(self.uses(x)))
        return said + self.shows(self.drop(F.relu(signs))), self.belongs(uses), self.asks(uses)[..., 0]


def padded(rows, filler=0):
    table = np.full((len(rows), max(map(len, rows))), filler, np.int64)
    for index, row in enumerate(rows):
        table[index, : len(row)] = row
    return table


def sides_of(lessons):
    """For each label, whether a lesson has it, and whether it says anything about it."""
    sides = np.stack([np.frombuffer(lesson["sides"].encode(), np.uint8) for lesson in lessons])
    return [torch.from_numpy(each.astype(np.float32)) for each in (sides == ord("+"), sides != ord("0"))]


def worsened(words, typos):
    """Some words are hidden and some mistyped, so that none is relied upon too much."""
    for word in words:
        luck = random.random()
        if luck < HIDDEN:
            yield 0
        elif luck < HIDDEN + MISTYPED and typos[word]:
            yield random.choice(typos[word])
        else:
            yield word


def read(net, lessons, worsen=list):
    texts = [lesson["steps"] + worsen(lesson["words"]) for lesson in lessons]
    return [each.float() for each in net(padded(texts), torch.tensor([len(text) for text in texts]))]


def loss_of(net, lessons, typos):
    with torch.autocast("cpu", dtype=torch.bfloat16):
        scores, belongs, asks = read(net, lessons, lambda words: list(worsened(words, typos)))
    wanted, counts = sides_of(lessons)
    labels = (F.binary_cross_entropy_with_logits(scores, wanted, reduction="none") * counts).sum(1).mean()
    settings, asked = (
        torch.from_numpy(padded([[-1] * len(lesson["steps"]) + lesson[name] for lesson in lessons], -1))
        for name in ("settings", "asks")
    )
    values = F.cross_entropy(belongs.flatten(0, 1), settings.flatten(), ignore_index=-1, reduction="sum")
    wishes = F.binary_cross_entropy_with_logits(asks, asked.clamp(min=0).float(), (asked >= 0).float(), reduction="sum")
    return labels + (BELONGS * values + ASKS * wishes) / len(lessons)


def batches(lessons):
    """Texts of like length together, in a new order each time."""
    while True:
        random.shuffle(lessons)
        ready = []
        for part in parts_of(lessons, 30 * BATCH):
            ready += parts_of(sorted(part, key=lambda lesson: len(lesson["words"])), BATCH)
        random.shuffle(ready)
        yield from ready


def parts_of(rows, size):
    return [rows[at : at + size] for at in range(0, len(rows), size)]


def learn(net, lessons, typos, number, start, seconds):
    """Several processes do this at once and share the weights, without waiting for each other."""
    random.seed(number)
    torch.set_num_threads(1)
    dense = [weights for name, weights in net.named_parameters() if name != "pieces.weight"]
    optimizers = [torch.optim.AdamW(dense, betas=(0.9, 0.98)), torch.optim.SparseAdam([net.pieces.weight])]
    recent = None
    for step, batch in enumerate(batches(lessons)):
        share = (time.time() - start) / seconds
        if share >= 1:
            return
        for group in (group for optimizer in optimizers for group in optimizer.param_groups):
            group["lr"] = RATE * min(1, (step + 1) / WARM_UP) * (0.51 + 0.49 * math.cos(math.pi * share))
        loss = loss_of(net, batch, typos)
        for optimizer in optimizers:
            optimizer.zero_grad(set_to_none=True)
        loss.backward()
        nn.utils.clip_grad_norm_(dense, 2)
        for optimizer in optimizers:
            optimizer.step()
        recent = 0.99 * (recent or loss.item()) + 0.01 * loss.item()
        if number == 0 and step % 200 == 0:
            print(f"{share:4.0%}  step {step}  loss {recent:.2f}", flush=True)


@torch.no_grad()
def calibrate(net, lessons):
    """Makes the scores as sharp as is right for new writers; returns how many of their requests are read in full."""
    net.eval()
    scores = torch.cat([read(net, part)[0] for part in parts_of(lessons, 256)])
    wanted, counts = sides_of(lessons)

    def loss(slope):
        return (F.binary_cross_entropy_with_logits(scores * slope, wanted, reduction="none") * counts).sum()

    slope = min(np.arange(0.4, 1.6, 0.02), key=loss)
    for layer in (net.says, net.shows):
        layer.weight *= slope
        layer.bias *= slope
    return (((scores > 0) == (wanted > 0)) | (counts == 0)).all(1).float().mean()


def write(net, file, names):
    """A line that names the layers, then their weights: tables in 8 bits, after what each row is to be multiplied by."""
    layers, data = [], []
    for name, weights in net.state_dict().items():
        layers.append({"name": name, "shape": list(weights.shape)})
        weights = weights.numpy().astype("<f4")
        if weights.ndim > 1:
            scales = np.abs(weights).max(1, keepdims=True) / 127 + 1e-12
            data += [scales.astype("<f4").tobytes(), np.round(weights / scales).astype(np.int8).tobytes()]
        else:
            data.append(weights.tobytes())
    with open(file, "wb") as out:
        out.write(json.dumps({**names, "layers": layers}, ensure_ascii=False).encode() + b"\n" + b"".join(data))


@torch.no_grad()
def go_on_from(net, file, names):
    """Gives the net what an earlier one has learned, for all words and labels that it knew."""
    with open(file, "rb") as known:
        header, data = json.loads(known.readline()), known.read()
    rows_of = {"pieces": "pieces", "looks": "labels", "says": "labels", "shows": "labels", "belongs": "settings"}
    start = 0
    for layer in header["layers"]:
        shape = layer["shape"]
        weights = np.frombuffer(data, "<f4", shape[0], start)
        start += 4 * shape[0]
        if len(shape) > 1:
            table = np.frombuffer(data, np.int8, math.prod(shape), start).reshape(shape)
            start += table.size
            weights = weights[:, None] * table
        own = net.state_dict().get(layer["name"])
        if own is None:
            continue
        rows = rows_of.get(layer["name"].split(".")[0])
        if rows:
            places = {name: place for place, name in enumerate(header[rows])}
            own[[name in places for name in names[rows]]] = torch.from_numpy(
                weights[[places[name] for name in names[rows] if name in places]]
            )
        else:
            own.copy_(torch.from_numpy(weights.copy()))


def main(source, target, processes, minutes):
    random.seed(0)
    torch.manual_seed(0)
    with open(source) as file:
        given = json.load(file)
    names = given["names"]
    learned = [lesson for lesson in given["lessons"] if not lesson["isKept"]]
    kept = [lesson for lesson in given["lessons"] if lesson["isKept"]]
    net = Net(given["tokens"], **{name: len(own) for name, own in names.items()})
    if os.path.exists(target):
        go_on_from(net, target, names)
    net.share_memory()
    typos = given["typos"] + [[]] * (len(given["tokens"]) - len(given["typos"]))
    start = time.time()
    workers = [
        Process(target=learn, args=(net, learned, typos, number, start, 60 * float(minutes)))
        for number in range(int(processes))
    ]
    for worker in workers:
        worker.start()
    for worker in workers:
        worker.join()
    print(f"Of {len(kept)} requests of other writers, {calibrate(net, kept):.0%} are read in full.")
    write(net, target, names)


main(*sys.argv[1:])
