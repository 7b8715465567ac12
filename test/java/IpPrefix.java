package android.net;

public class IpPrefix {
    private final int length;

    IpPrefix(int length) {
        this.length = length;
    }

    public int getPrefixLength() {
        return length;
    }
}
