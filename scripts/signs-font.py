#!/usr/bin/env python3
"""Builds the sign font "Tintenkate Zeichen": every emoji and sign of the interface as a one-colour line drawing, and
as a small second face the coloured circles and flags. Their character ranges stand in page/styles/tokens.css.

    npm i @expo-google-fonts/noto-emoji @fontsource/noto-sans-symbols-2 @fontsource-variable/noto-sans-symbols @fontsource/noto-sans-math @expo-google-fonts/source-code-pro @expo-google-fonts/noto-serif @fontsource/noto-music
    apt install python3-fonttools python3-brotli
    python3 scripts/signs-font.py node_modules ui-fonts

All sources are under the SIL Open Font License; so is the result (ship the licence text beside it)."""
import glob, math, sys
from fontTools.fontBuilder import FontBuilder
from fontTools.pens.recordingPen import DecomposingRecordingPen
from fontTools.pens.transformPen import TransformPen
from fontTools.pens.ttGlyphPen import TTGlyphPen
from fontTools.ttLib import TTFont

packages, folder = sys.argv[1], sys.argv[2]
# Source, size on the 1000-unit square, vertical shift. The first font that has a character draws it.
SOURCES = [("@expo-google-fonts/noto-emoji/400Regular/*.ttf", .87, -10),
           ("@fontsource/noto-sans-symbols-2/files/*-400-normal.woff2", 1, 0),
           ("@fontsource-variable/noto-sans-symbols/files/*-wght-normal.woff2", 1, 0),
           ("@fontsource/noto-sans-math/files/*.woff2", 1, 0),
           ("@expo-google-fonts/source-code-pro/400Regular/*.ttf", 1, 0),
           ("@expo-google-fonts/noto-serif/400Regular/*.ttf", 1, 0),
           ("@fontsource/noto-music/files/*-music-400-normal.woff2", .62, 0)]
# Drawn by a calmer sign than their own (heavy black boxes otherwise).
INSTEAD = {"🌌": "🪐", "⬆": "↑", "⬇": "↓", "🔁": "↻", "🔄": "↻", "＋": "➕",
           "ℹ": "🛈", "↕": "⭥", "↔": "⭤", "▾": "⏷", "▶": "⏵", "◀": "⏴", "⌕": "🔍", "↩": "⮐", "⌃": "⏶", "⌄": "⏷",
           "⏩": "↠", "✅": "✓", "🆕": "🌱"}
# As emoji these are black boxes, too; the later sources have them bare.
BARE = set(map(ord, "↗⏸⏹▪"))
LARGER = set(map(ord, "▣▦◫▧▤▥▱◷◴♬⇤⇥"))  # to the size of the others
# These stand between letters, so the relative of the interface's font draws them, at the size of its letters.
AS_TEXT = set(map(ord, "✓●○"))
# Their colour is their meaning. Without one a circle takes the text's.
CIRCLES = {"🔴": "D0503F", "🟠": "E0853D", "🟡": "D9B13B", "🟢": "6F9652", "🔵": "4A88C7", "🟣": "A06AB4", "🟤": "8D6748",
           "⚫": None, "⚪": None}
# A flag is two of these letters, and both must come from one face. The German one has its colours.
FLAG_LETTERS = set(range(0x1F1E6, 0x1F200))
GERMAN = [0x1F1E9, 0x1F1EA]
STRIPES = {"black": "1F1B17", "red": CIRCLES["🔴"], "gold": "E6BC3A"}

fonts = []
for pattern, size, shift in SOURCES:
    for path in sorted(glob.glob(f"{packages}/{pattern}")):
        font = TTFont(path)
        fonts.append((font.getGlyphSet(), font.getBestCmap(), size * 1000 / font["head"].unitsPerEm, shift, path))

def outline(glyphs, name, k, shift):
    pen, shape = TTGlyphPen(None), DecomposingRecordingPen(glyphs)
    glyphs[name].draw(shape)
    shape.replay(TransformPen(pen, (k, 0, 0, k, 0, shift)))
    return pen.glyph(), (round(glyphs[name].width * k), 0)

def draw(code):
    for glyphs, cmap, k, shift, path in fonts:
        if code in cmap and (code not in AS_TEXT or "source-code-pro" in path) and (code not in BARE or "noto-emoji" not in path):
            if code in LARGER:
                k, shift = k * 1.22, shift - 75
            return outline(glyphs, cmap[code], k, shift)
    sys.exit(f"no source draws U+{code:X}")

def sequences():
    """The signs that several characters make together, as professions, families and flags do, with the name of the drawing. One with a skin
    tone is drawn as without. Keycaps are left out: their digits belong to the font of the text."""
    glyphs, cmap, *_, path = fonts[0]
    codes = {name: code for code, name in cmap.items()}
    for table in TTFont(path)["GSUB"].table.LookupList.Lookup[0].SubTable:
        for first, ligatures in getattr(table, "ExtSubTable", table).ligatures.items():
            for ligature in ligatures if codes[first] > 0x203B else ():
                yield [codes[name] for name in (first, *ligature.Component)], ligature.LigGlyph

def join(sequences, codes):
    """Their drawings, where none of these characters has the same, and the feature that puts them in place."""
    glyphs, cmap, k, shift, _ = fonts[0]
    names = {cmap[code]: f"u{code:04X}" for code in codes if code in cmap}
    rules = [f"sub {' '.join(f'u{code:04X}' for code in parts)} by {names.get(name, name)};" for parts, name in sequences]
    drawn = {name: outline(glyphs, name, k, shift) for _, name in sequences if name not in names}
    return drawn, f"feature ccmp {{ {' '.join(rules)} }} ccmp;"

def circle(*radii):
    """A disc, or with a second radius a ring."""
    pen = TTGlyphPen(None)
    for radius, turn in zip(radii, (-1, 1)):
        corners = [turn * step * math.tau / 12 for step in range(12)]
        pen.qCurveTo(*[(round(410 + radius * math.cos(a)), round(300 + radius * math.sin(a))) for a in corners], None)
        pen.closePath()
    return pen.glyph(), (820, 0)

def band(top, bottom):
    pen = TTGlyphPen(None)
    pen.moveTo((60, bottom))
    for corner in (60, top), (1040, top), (1040, bottom):
        pen.lineTo(corner)
    pen.closePath()
    return pen.glyph(), (1100, 0)

def build(signs, parts={}):
    """A font of signs by code and of parts by name, each an outline with its width."""
    cmap = {code: f"u{code:04X}" for code in sorted(signs)}
    glyphs = {".notdef": (TTGlyphPen(None).glyph(), (600, 0)), **{name: signs[code] for code, name in cmap.items()}, **parts}
    out = FontBuilder(1000, isTTF=True)
    out.setupGlyphOrder(list(glyphs))
    # The font must answer the emoji selector U+FE0F, or the browser falls back to colour.
    emoji = TTFont(glob.glob(f"{packages}/{SOURCES[0][0]}")[0])["cmap"].tables
    selectable = sorted(c for t in emoji if t.format == 14 for c, _ in t.uvsDict[0xFE0E] if c in cmap)
    out.setupCharacterMap(cmap, uvs=[(c, s, cmap[c]) for c in selectable for s in (0xFE0E, 0xFE0F)])
    out.setupGlyf({name: outline for name, (outline, _) in glyphs.items()})
    out.setupHorizontalMetrics({name: (width, getattr(out.font["glyf"][name], "xMin", 0) or 0) for name, (_, (width, _)) in glyphs.items()})
    out.setupHorizontalHeader(ascent=900, descent=-250)
    out.setupNameTable({"familyName": "Tintenkate Zeichen", "styleName": "Regular", "fullName": "Tintenkate Zeichen", "psName": "TintenkateZeichen"})
    out.setupOS2(sTypoAscender=900, sTypoDescender=-250, usWinAscent=1000, usWinDescent=300)
    out.setupPost()
    out.font.flavor = "woff2"
    return out

codes = {c for _, cmap, *_ in fonts for c in cmap if 0x203B < c < 0x20A0 or 0x2113 < c < 0x2C00 or 0x1F000 < c < 0x1FB00}
codes = codes - set(map(ord, CIRCLES)) - FLAG_LETTERS | set(map(ord, [*INSTEAD, "𝄞"]))
flags = [(parts, name) for parts, name in sequences() if parts[0] in FLAG_LETTERS and parts != GERMAN]
people = [(parts, name) for parts, name in sequences() if parts[0] not in FLAG_LETTERS]
codes.update(code for parts, _ in people for code in parts)
drawn, feature = join(people, codes)
first = build({code: draw(ord(INSTEAD.get(chr(code), chr(code)))) for code in codes}, drawn)
first.addOpenTypeFeatures(feature)
first.save(f"{folder}/tintenkate-zeichen.woff2")

discs = {ord(sign): circle(355, 265) if sign == "⚪" else circle(355) for sign in CIRCLES}
stripes = {name: band(645 - 220 * index, -15) for index, name in enumerate(STRIPES)}
drawn, feature = join(flags, FLAG_LETTERS)
second = build({**discs, **{code: draw(code) for code in FLAG_LETTERS}}, {"disc": circle(355), "german": band(645, -15), **stripes, **drawn})
layers = {f"u{ord(sign):04X}": [("disc", colour)] for sign, colour in CIRCLES.items() if colour} | {"german": list(STRIPES.items())}
palette = sorted({colour for parts in layers.values() for _, colour in parts})
second.addOpenTypeFeatures(feature.replace("{", "{ sub u1F1E9 u1F1EA by german;", 1))
second.setupCOLR({name: [(part, palette.index(colour)) for part, colour in parts] for name, parts in layers.items()})
second.setupCPAL([[(*(part / 255 for part in bytes.fromhex(colour)), 1) for colour in palette]])
second.save(f"{folder}/tintenkate-kreise.woff2")
