package android.util;

public record Pair(Object first, Object second) {
    @Override
    public String toString() { return first + "=" + second; }
}
