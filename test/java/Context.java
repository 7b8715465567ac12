package android.content;

public class Context {
    public static final String CONNECTIVITY_SERVICE = "connectivity";
    private final Object service;

    public Context(Object service) {
        this.service = service;
    }

    public Object getSystemService(String name) {
        return service;
    }
}
